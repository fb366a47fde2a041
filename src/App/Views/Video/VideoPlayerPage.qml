import QtQuick
import Tavu.App

// A video that fills the window. Above it, from back to front: the server's overlay, subtitles, controls, messages, and
// at the end the post-play screen.
FocusScope {
    id: player

    required property VideoPlayerPage page
    required property VideoPlayerPageDataSource dataSource
    readonly property VideoPlayerInteractiveViewModel controls: page.controls
    readonly property bool hasPostPlay: postPlay.visible
    readonly property real footHeight: panel.bottomHeight
    // Whether there is nothing to see yet, so that a page below this one can stay in view.
    readonly property bool isBlank: controls.hasPoster && !controls.isInteractive && !dataSource.modelessMessage

    // The keyboard focus is in the front layer.
    readonly property Item focusTarget: (hasPostPlay ? postPlay : controls.isInteractive ? panel : picture) as Item
    onFocusTargetChanged: {
        if (focusTarget !== panel) panel.closeFlyouts()
        // "Play" has the focus when the controls appear. Left and Right lead back to the time line, to seek further.
        else if (!page.isCalledToSeek || !panel.wasAtTimeLine) panel.playButton.focus = true
        focusTarget.focus = true
    }

    focus: true
    Keys.onSpacePressed: if (!hasPostPlay) controls.TogglePlayPause()

    Rectangle { anchors.fill: parent; color: "black" }
    VideoPicture {
        id: picture
        anchors.fill: parent
        player: player.controls.player
        isZoomed: player.controls.isZoomed
        coveredPart: subtitles.coveredHeight / Math.max(1, height)
        opacity: player.controls.isPictureOld ? 0 : 1

        TapHandler { onDoubleTapped: WindowState.ToggleFullScreenMode() }
    }
    BetterImage {
        anchors.fill: parent
        source: player.controls.hasPoster ? player.dataSource.art : ""
        fadeDuration: Theme.calm
    }
    BusyLine { width: parent.width; running: player.controls.isOpening }
    BetterImage {
        readonly property VideoOverlay what: player.dataSource.overlay
        x: what?.isAtLeft ? what.horizontalMargin : parent.width - width - (what?.horizontalMargin ?? 0)
        y: what?.isAtTop ? what.verticalMargin : parent.height - height - (what?.verticalMargin ?? 0)
        width: what?.width ?? 0
        height: what?.height ?? 0
        source: what?.image ?? ""
        isWhole: true
    }
    PlayerShade {
        anchors.fill: parent
        opacity: panel.opacity
        visible: opacity > 0
    }
    SubtitleOverlay {
        id: subtitles
        anchors.fill: parent
        subtitles: player.controls.subtitles
        coveredHeight: panel.opacity > 0 ? panel.bottomHeight : 0
        visible: !player.controls.isScrubbing      // the preview would cover them
    }
    PlayerPanel {
        id: panel
        anchors.fill: parent
        controls: player.controls
        dataSource: player.dataSource
        players: player.page.players
        isPopupOpen: player.page.isPopupOpen || player.page.isSharing
        opacity: player.controls.isInteractive && !player.hasPostPlay ? 1 : 0
        visible: opacity > 0 || player.controls.isRead && !player.hasPostPlay
        enabled: !player.hasPostPlay           // or arrow keys could reach the controls while they fade out
        // Nobody presses a control that only a screen reader finds.
        clip: opacity === 0
        containmentMask: opacity === 0 ? nowhere : null
        onBackRequested: player.page.GoBack()
        onPlayQueueRequested: place => player.page.OpenPlayQueue(place)
        onShareRequested: place => player.page.Share(place)

        Behavior on opacity { NumberAnimation { duration: Theme.calm } }
    }
    QtObject {
        id: nowhere
        function contains(place: point): bool { return false }
    }
    MessageBar {
        anchors { horizontalCenter: parent.horizontalCenter; top: parent.top; topMargin: 128 }
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        message: player.dataSource.modelessMessage
        floating: true
        closable: isError
    }
    PostPlayOverlay {
        id: postPlay
        anchors.fill: parent
        page: player.page
        postPlay: player.dataSource.postPlay
    }
}
