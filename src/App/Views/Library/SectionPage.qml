import QtQuick
import Tavu.App

// Everything in one section, as a wall.
TileGrid {
    id: wall

    required property SectionPage page
    required property SectionPageDataSource dataSource

    focus: true
    topPadding: Theme.s3
    margin: Theme.pageMargin
    model: dataSource.items
    delegate: ItemTile {}
    onItemClicked: item => wall.page.Open(item)
    onPlayRequested: item => wall.page.Play(item)

    LoadingShapes { view: wall; isLoading: wall.page.wishes.progressBar.isBusy && !wall.model?.count }
}
