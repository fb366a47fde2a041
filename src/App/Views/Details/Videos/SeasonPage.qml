import QtQuick
import Tavu.App

// A season and its episodes.
TileGrid {
    id: season

    required property SeasonPage page
    required property SeasonPageDataSource dataSource

    margin: Theme.pageMargin
    itemWidth: Theme.sceneWidth
    model: dataSource.items
    selectedItems: dataSource.playQueue.selectedItems
    delegate: ItemTile { ratio: Theme.sceneRatio }
    onItemClicked: item => season.page.Open(item)
    onPlayRequested: item => season.page.Resume(item)
    onMenuRequested: (item, tile, place) =>
        season.dataSource.playQueue.OpenItemMenu(item, tile.mapToItem(null, place), true)

    head: ItemHead {
        width: parent?.width ?? 0
        margin: 0
        page: season.page
        picture: season.dataSource.image
        pictureWidth: Theme.narrow ? 112 : 168
        glyph: season.dataSource.glyph
        parentTitle: season.dataSource.title
        title: season.dataSource.season
        facts: [season.dataSource.year, season.dataSource.genre]
        ratings: season.dataSource.ratings
        badges: [season.dataSource.contentRating, season.dataSource.studio]
        summary: season.dataSource.summary
    }
}
