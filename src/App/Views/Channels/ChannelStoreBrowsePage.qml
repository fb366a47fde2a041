pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// All channels on one shelf of a store.
TileGrid {
    id: shelf

    required property ChannelStoreBrowsePage page
    required property ChannelStoreBrowsePageDataSource dataSource
    readonly property bool isEmpty: dataSource.subtitle !== "" && !model?.count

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
        visible: shelf.dataSource.hasLoadFailed || shelf.isEmpty

        LoadFailure { page: shelf.page; visible: shelf.dataSource.hasLoadFailed }
        PageMessage {
            visible: shelf.isEmpty
            anchors.centerIn: parent
            width: Math.min(implicitWidth, parent.width)
            glyph: "shop"
            title: qsTr("No channels")
            text: shelf.dataSource.isFiltered ? qsTr("The filter may hide others.") : qsTr("This server offers none here now.")
        }
    }
    LoadingShapes { view: shelf; ratio: Theme.sceneRatio; isLoading: shelf.page.wishes.progressBar.isBusy && !shelf.model?.count }
}
