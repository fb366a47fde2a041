pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// All channels of one group of the channel store.
TileGrid {
    id: channels

    required property ChannelStoreBrowsePage page
    required property ChannelStoreBrowsePageDataSource dataSource
    readonly property bool isEmpty: dataSource.subtitle !== "" && !model?.count

    focus: true
    margin: Theme.pageMargin
    spacing: Theme.s3
    itemWidth: Theme.sceneWidth
    model: dataSource.items
    delegate: ChannelStoreTile {}
    onItemClicked: item => channels.page.Open(item)
    head: PlainText { text: channels.dataSource.subtitle; font: Theme.caption; color: Theme.textSoft }

    Item {
        width: parent.width
        height: 0.6 * channels.height
        visible: channels.isEmpty

        PageMessage {
            anchors.centerIn: parent
            width: Math.min(implicitWidth, parent.width)
            glyph: "shop"
            title: qsTr("No channels")
            text: channels.dataSource.isFiltered ? qsTr("Some channels may be hidden by the filter.")
                : qsTr("No channels in this category right now.")
        }
    }
    LoadingShapes {
        view: channels
        ratio: Theme.sceneRatio
        isLoading: channels.page.chrome.progressBar.isBusy && !channels.model?.count
    }
}
