pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// All channels on one shelf of a store.
TileGrid {
    id: shelf

    required property ChannelStoreBrowsePage page
    required property ChannelStoreBrowsePageDataSource dataSource

    focus: true
    margin: Theme.pageMargin
    spacing: Theme.s3
    itemWidth: Theme.sceneWidth
    model: dataSource.items
    delegate: ChannelStoreTile {}
    onItemClicked: item => shelf.page.Open(item)
    head: PlainText { text: shelf.dataSource.subtitle; font: Theme.caption; color: Theme.textSoft }

    Item {
        width: parent.width
        height: 0.6 * shelf.height
        visible: shelf.dataSource.hasLoadFailed

        LoadFailure { page: shelf.page }
    }
    LoadingShapes { view: shelf; ratio: Theme.sceneRatio; isLoading: shelf.page.wishes.progressBar.isBusy && !shelf.model?.count }
}
