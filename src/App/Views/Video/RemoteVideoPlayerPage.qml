import QtQuick
import Tavu.App

// The controls of a video that plays on another player, over a still picture. They never hide.
FocusScope {
    id: player

    required property RemoteVideoPlayerPage page
    required property VideoPlayerPageDataSource dataSource
    readonly property real footHeight: panel.bottomHeight

    focus: true
    Keys.onSpacePressed: page.controls.TogglePlayPause()
    Component.onCompleted: panel.playButton.focus = true

    Rectangle { anchors.fill: parent; color: "black" }
    BetterImage { anchors.fill: parent; source: player.dataSource.art; fadeDuration: Theme.calm }
    PlayerShade { anchors.fill: parent }
    PlayerPanel {
        id: panel
        anchors.fill: parent
        focus: true
        controls: player.page.controls
        dataSource: player.dataSource
        players: player.page.players
        onBackRequested: player.page.GoBack()
        onPlayQueueRequested: place => player.page.OpenPlayQueue(place)
    }
    MessageBar {
        anchors { horizontalCenter: parent.horizontalCenter; top: parent.top; topMargin: 128 }
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        message: player.dataSource.modelessMessage
        floating: true
        closable: false
    }
}
