import QtQuick
import Tavu.App

// A video that plays on another player. Its picture stands still here, and the controls never go.
FocusScope {
    id: player

    required property RemoteVideoPlayerPage page
    required property VideoPlayerPageDataSource dataSource
    readonly property real footHeight: panel.bottomHeight

    focus: true
    Keys.onSpacePressed: page.controls.TogglePlayPause()
    Keys.onEscapePressed: page.OnBackPress()   // from the time line, which has all keys for itself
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
        anchors { horizontalCenter: parent.horizontalCenter; top: parent.top; topMargin: Theme.titleBar + (Theme.narrow ? 104 : Theme.s5) }
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        message: player.dataSource.modelessMessage
        floating: true
        closable: false
    }
}
