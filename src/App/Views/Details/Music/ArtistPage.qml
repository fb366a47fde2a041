import QtQuick
import Tavu.App

// An artist: the albums, and below them the music videos.
TileGrid {
    id: artist

    required property ArtistPage page
    required property ArtistPageDataSource dataSource

    margin: Theme.pageMargin
    itemWidth: Theme.coverWidth
    model: dataSource.items
    selectedItems: dataSource.playQueue.selectedItems
    delegate: ItemTile { ratio: 1; playing: PlayingMusic.isPlaying && PlayingMusic.IsFrom(item) }
    onItemClicked: item => artist.page.Open(item)
    onMenuRequested: (item, tile, place) =>
        artist.dataSource.playQueue.OpenItemMenu(item, tile.mapToItem(null, place), true)

    head: ItemHead {
        width: parent?.width ?? 0
        margin: 0
        page: artist.page
        picture: artist.dataSource.image
        ratio: 1
        round: true
        glyph: artist.dataSource.glyph
        title: artist.dataSource.title
        facts: [artist.dataSource.genre]
        summary: artist.dataSource.summary
    }
    foot: HubRow {
        width: parent?.width ?? 0
        margin: 0
        heading: qsTr("Music videos")
        model: artist.dataSource.artistExtras
        tileWidth: Theme.sceneWidth
        delegate: ExtraTile {}
        onItemClicked: item => artist.page.PlayExtra(item)
    }
}
