import QtQuick
import Tavu.App

// Groups of photos that have something in common with the one from which the user came.
TileGrid {
    id: wall

    required property PhotoTagsPage page
    required property PhotoTagsPageDataSource dataSource

    focus: true
    topPadding: Theme.s3
    margin: Theme.pageMargin
    itemWidth: Theme.narrow ? 156 : 272
    rowSpacing: columnSpacing
    model: dataSource.tagGroups
    onItemClicked: item => wall.page.Open(item)
    delegate: PhotoTagTile {}

    Item {
        width: parent.width
        height: 0.6 * wall.height
        visible: wall.dataSource.hasLoadFailed

        LoadFailure { page: wall.page }
    }
    LoadingShapes { view: wall; isLoading: wall.page.wishes.progressBar.isBusy && !wall.model?.count }
}
