import QtQuick
import Tavu.App

// A show and its seasons, each with the number of unwatched episodes.
TileGrid {
    id: show

    required property ShowPage page
    required property ShowPageDataSource dataSource

    margin: Theme.pageMargin
    model: dataSource.items
    selectedItems: dataSource.playQueue.selectedItems
    delegate: ItemTile { lines: 1 }
    onItemClicked: item => show.page.Open(item)
    onMenuRequested: (item, tile, place) =>
        show.dataSource.playQueue.OpenItemMenu(item, tile.mapToItem(null, place), true)

    head: ItemHead {
        width: parent?.width ?? 0
        margin: 0
        page: show.page
        picture: show.dataSource.image
        glyph: show.dataSource.glyph
        title: show.dataSource.title
        facts: [show.dataSource.year, show.dataSource.genre]
        ratings: show.dataSource.ratings
        badges: [show.dataSource.contentRating, show.dataSource.studio]
        summary: show.dataSource.summary
    }
}
