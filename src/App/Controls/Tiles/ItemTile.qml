import Tavu.App

// The tile of a film, show, album or section.
MediaTile {
    id: tile

    required property DetailedItemDataSourceBase item
    readonly property ItemProgressDataSource itemProgress: item.itemProgress

    title: item.title
    subtitle: item.subtitle
    picture: item.image
    glyph: item.glyph
    progress: itemProgress?.progressRatio ?? 0
    fresh: itemProgress?.unwatchedFlagVisibility ?? false
    unwatched: item.unwatchedCount
    badge: ratio === 1 && glyph === "film" ? glyph : ""        // marks a video among photos
    resumable: itemProgress?.isResumable ?? false
    onPlayRequested: view?.Play(tile)
}
