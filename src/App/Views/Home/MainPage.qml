pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The rows (hubs) of the primary server.
RowsView {
    id: home

    required property MainPage page
    required property MainPageDataSource dataSource

    focus: true
    topPadding: Theme.s3
    bottomPadding: Theme.s7
    spacing: Theme.narrow ? Theme.s5 : Theme.s6

    Item {
        width: home.width
        height: message.height
        visible: (home.dataSource.modelessMessage?.message ?? "") !== ""

        MessageBar {
            id: message
            anchors {
                left: parent.left
                right: parent.right
                leftMargin: Theme.pageMargin
                rightMargin: Theme.pageMargin
            }
            message: home.dataSource.modelessMessage
            closable: false                    // the page has nothing else to show
        }
    }
    Repeater {
        model: home.dataSource.hubs

        ItemHubRow {
            id: row
            width: home.width
            onItemClicked: item => {
                const tile = row.tiles.TileAt(row.tiles.currentIndex)
                home.page.Open(item, tile.mapToItem(null, 0, 0, tile.width, tile.height))
            }
            onPlayRequested: item => home.page.Play(item)
        }
    }
    Item {
        width: home.width
        height: 0.6 * home.height
        visible: home.dataSource.hasNothing

        PageMessage {
            anchors.centerIn: parent
            width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
            glyph: "film"
            title: qsTr("Nothing here yet")
            text: qsTr("New items and what you’re watching appear here.")
        }
    }
    LoadingShapes { view: home; isLoading: home.dataSource.isLoading }
}
