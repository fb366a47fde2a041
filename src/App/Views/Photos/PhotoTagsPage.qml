import QtQuick
import Tavu.App

// Groups of photos that have something in common with the one from which the user came.
TileGrid {
    id: grid

    required property PhotoTagsPage page
    required property PhotoTagsPageDataSource dataSource

    focus: true
    topPadding: Theme.s3
    margin: Theme.pageMargin
    itemWidth: Theme.narrow ? 156 : 272
    rowSpacing: columnSpacing
    model: dataSource.tagGroups
    onItemClicked: item => grid.page.Open(item)
    delegate: PhotoTagTile {}

    LoadingShapes { view: grid; isLoading: grid.page.chrome.progressBar.isBusy && !grid.model?.count }
}
