import QtQuick
import Gallery
import Tavu.App

TileGrid {
    property Sample sample

    focus: true
    topPadding: Theme.s5
    margin: Theme.pageMargin
    model: sample?.films ?? null
    selectedItems: sample?.selectedItems ?? null
    delegate: ItemTile {}
}
