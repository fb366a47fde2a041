pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The playlists of the primary server, with separate tabs for video and music. A symbol with sparks marks smart
// playlists.
FocusScope {
    id: playlists

    required property PlaylistPage page
    required property PlaylistPopupDataSource dataSource
    readonly property ModelessMessageDataSource message: dataSource.isMusicActive ? dataSource.musicPlaylistMessage
        : dataSource.videoPlaylistMessage

    Tabs {
        id: tabs

        property bool isReady: false
        Component.onCompleted: isReady = true

        anchors { left: parent.left; right: parent.right; top: parent.top; topMargin: Theme.s1 }
        labels: [qsTr("Video"), qsTr("Music")]
        currentIndex: playlists.dataSource.isMusicActive ? 1 : 0
        onCurrentIndexChanged: if (isReady) playlists.dataSource.isMusicActive = currentIndex === 1
    }
    TileGrid {
        id: grid
        anchors { fill: parent; topMargin: Theme.control + Theme.s1 }
        focus: true
        clip: true
        topPadding: Theme.s4
        margin: Theme.pageMargin
        itemWidth: Theme.narrow ? Theme.coverWidth : 232    // large enough for a cover of four pictures
        model: playlists.dataSource.isMusicActive ? playlists.dataSource.musicPlaylists
            : playlists.dataSource.videoPlaylists
        onModelChanged: jumpTo(first)
        delegate: PlaylistTile {}
        onItemClicked: item => {
            const tile = grid.currentTile()
            playlists.page.Open(item, tile.mapToItem(null, 0, 0, tile.width, tile.height))
        }

        LoadingShapes { view: grid; ratio: 1; isLoading: !playlists.message && !grid.model?.count }
    }
    PageMessage {
        readonly property bool isError: playlists.message?.isError ?? false

        anchors.centerIn: grid
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        visible: playlists.message !== null
        glyph: isError ? "exclamation-triangle" : "collection-play"
        title: playlists.message?.message ?? ""
        text: isError ? qsTr("The server didn’t respond properly. It may be asleep, or this device may be offline.")
            : qsTr("To create a playlist, choose “Add to Playlist” in the menu of a movie, album or song.")
        action: isError ? qsTr("Retry") : ""
        onActionRequested: playlists.page.OnRefreshPress()
    }
}
