import Tavu.App

// On a MediaTile without a picture: the symbol of its kind.
PictureSymbol {
    required property MediaTileBase tile

    glyph: tile.glyph
    visible: tile.isPictureMissing
}
