pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The shelves of the primary server.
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
            anchors { left: parent.left; right: parent.right; leftMargin: Theme.pageMargin; rightMargin: Theme.pageMargin }
            message: home.dataSource.modelessMessage
            closable: false                    // the page has nothing else to show
        }
    }
    Repeater {
        model: home.dataSource.hubs

        HubRow {
            id: row

            required property TavuHubDataSource item
            readonly property bool isScene: item.look === TavuHubDataSource.ContinueWatching || item.look === TavuHubDataSource.HomeVideo
            readonly property bool isSquare: item.look === TavuHubDataSource.Music || item.look === TavuHubDataSource.Photo || item.look === TavuHubDataSource.Playlist

            width: home.width
            heading: item.title
            model: item.items
            tileWidth: isScene ? Theme.sceneWidth : isSquare ? Theme.coverWidth : Theme.posterWidth
            delegate: item.look === TavuHubDataSource.Playlist ? playlist
                    : item.look === TavuHubDataSource.ContinueWatching ? scene : poster
            onItemClicked: item => {
                const tile = row.tiles.TileAt(row.tiles.currentIndex)
                home.page.Open(item, tile.mapToItem(null, 0, 0, tile.width, tile.height))
            }
            onPlayRequested: item => home.page.Play(item)

            Component { id: scene; ContinueTile {} }
            Component { id: playlist; PlaylistTile {} }
            Component { id: poster; ItemTile { ratio: row.isScene ? Theme.sceneRatio : row.isSquare ? 1 : Theme.posterRatio } }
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
            text: qsTr("What is new on your server, and what you have begun to watch, appears here.")
        }
    }
    LoadingShapes { view: home; isLoading: home.dataSource.isLoading }
}
