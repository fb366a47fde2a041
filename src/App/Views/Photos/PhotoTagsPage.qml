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

    Item {
        width: parent.width
        height: 0.6 * grid.height
        visible: grid.dataSource.hasLoadFailed

        LoadFailure { page: grid.page }
    }
    LoadingShapes { view: grid; isLoading: grid.page.chrome.progressBar.isBusy && !grid.model?.count }
}
