pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The groups of the channel store, each with its first channels. The heading of a group opens the page with all of
// them.
TileGrid {
    id: store

    required property ChannelStorePage page
    required property ChannelStorePageDataSource dataSource
    readonly property bool isBusy: page.chrome.progressBar.isBusy

    focus: true
    topPadding: Theme.s3
    margin: Theme.pageMargin
    itemWidth: Theme.sceneWidth
    groups: dataSource.groups
    hasClickableGroupHeaders: true
    delegate: ChannelStoreTile {}
    onItemClicked: item => store.page.Open(item)
    onGroupClicked: group => store.page.OpenGroup(group)

    Item {
        width: parent.width
        height: 0.6 * store.height
        visible: !store.isBusy && !store.dataSource.groups.count

        PageMessage {
            anchors.centerIn: parent
            width: Math.min(implicitWidth, parent.width)
            glyph: "shop"
            title: qsTr("The store is empty")
            text: qsTr("This server has no channels right now.")
        }
    }
    LoadingShapes { view: store; ratio: Theme.sceneRatio; isLoading: store.isBusy && !store.dataSource.groups.count }
}
