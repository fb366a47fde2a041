import QtQuick
import QtQuick.Templates
import Tavu.App

// The controls over a video: what plays at the top, time and buttons at the bottom.
FocusScope {
    id: panel

    required property VideoControls controls
    required property VideoPlayerPageDataSource dataSource

    required property Command players
    property bool isPopupOpen: false
    readonly property alias playButton: play
    readonly property bool wasAtTimeLine: time.focus && controls.canSeek       // when the panel last had the focus
    readonly property real bottomHeight: height - bottom.y

    signal backRequested
    signal playQueueRequested(place: point)
    signal shareRequested(place: rect)

    // A click does not take the keyboard focus, so that Space still plays and pauses the film.
    component PanelButton: IconButton { implicitWidth: 48; implicitHeight: 48; glyphSize: 22; focusPolicy: Qt.TabFocus }
    // A time whose width stays the same while its digits change.
    component TimeLabel: PlainText {
        id: clock
        property string widestText: text
        width: Math.ceil(widest.advanceWidth)
        font: Theme.label

        TextMetrics { id: widest; font: clock.font; text: clock.widestText.replace(/\d/g, "0") }
    }

    // The controls stay visible while a menu is open.
    readonly property bool isMenuOpen: volume.visible || choices.visible || isPopupOpen
    onIsMenuOpenChanged: controls.isMenuOpen = isMenuOpen

    function closeFlyouts() {
        volume.close()
        choices.close()
    }

    // Up and Down lead from all buttons to the time line, wherever the buttons are.
    function goToTime(event: var) {
        event.accepted = time.visible
        if (time.visible) time.forceActiveFocus(Qt.OtherFocusReason)
    }

    Item {
        id: top
        readonly property int gap: Theme.narrow ? Theme.s3 : Theme.s5
        anchors {
            left: parent.left
            right: parent.right
            top: parent.top
            margins: gap
            topMargin: Theme.titleBar || gap
        }
        height: 72
        Keys.onDownPressed: event => panel.goToTime(event)

        // Outside of full screen, the title bar has the Back button.
        PanelButton {
            id: back
            anchors { left: parent.left; verticalCenter: parent.verticalCenter }
            width: visible ? implicitWidth : 0
            glyph: "arrow-left"
            text: qsTr("Back")
            visible: Theme.isFullScreen
            onClicked: panel.backRequested()
        }
        Picture {
            id: image
            anchors { left: back.right; leftMargin: back.visible ? Theme.s3 : Theme.pageMargin - top.gap }
            width: 48
            height: 72
            source: panel.dataSource.image
            radius: Theme.radiusSmall
            visible: source
        }
        Column {
            id: heading
            anchors {
                left: image.visible ? image.right : back.right
                leftMargin: image.visible || back.visible ? Theme.s4 : Theme.pageMargin - top.gap
                right: share.left
                rightMargin: Theme.s4
                verticalCenter: parent.verticalCenter
            }
            spacing: Theme.s1

            PlainText {
                width: parent.width
                text: panel.dataSource.title
                font: Theme.title
                color: Theme.text
                elide: Text.ElideRight
                Accessible.role: Accessible.Heading
            }
            Row {
                anchors.left: parent.left
                spacing: Theme.s2

                PlainText {
                    width: Math.min(implicitWidth, heading.width)
                    text: panel.dataSource.details
                    elide: Text.ElideRight
                    font: Theme.body
                    color: Theme.textSoft
                }
                Repeater {
                    model: Theme.narrow ? [] : panel.dataSource.mediaFlags
                    Badge { required property string modelData; source: modelData }
                }
            }
        }
        PanelButton {
            id: share
            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
            glyph: "share"
            text: qsTr("Share")
            visible: panel.controls.hasPicture
            onClicked: panel.shareRequested(share.mapToItem(null, Qt.rect(0, 0, width, height)))
        }
    }

    Column {
        id: bottom
        anchors {
            left: parent.left
            right: parent.right
            bottom: parent.bottom
            leftMargin: Theme.pageMargin
            rightMargin: Theme.pageMargin
            bottomMargin: Theme.s4
        }
        spacing: Theme.s2
        LayoutMirroring.enabled: false                 // also in right-to-left languages
        LayoutMirroring.childrenInherit: true

        // Takes the presses beside the buttons and on disabled ones, which would otherwise reach the film.
        TapHandler { gesturePolicy: TapHandler.WithinBounds }

        Item {
            width: parent.width
            height: 28

            // Both times are as wide as the total, so that the time line keeps its length when an hour is over.
            TimeLabel {
                id: elapsed
                anchors.verticalCenter: parent.verticalCenter
                text: panel.controls.elapsed
                widestText: panel.controls.total
                color: Theme.text
            }
            Item {
                id: line
                anchors { left: elapsed.right; leftMargin: Theme.s4; right: remaining.left; rightMargin: Theme.s4 }
                height: parent.height

                // The user cannot seek in a stream that the server converts in one piece, so this line only shows the
                // progress.
                ProgressLine {
                    anchors.verticalCenter: parent.verticalCenter
                    width: parent.width
                    visible: !time.visible
                    value: panel.controls.duration > 0 ? panel.controls.position / panel.controls.duration : 0
                }
                TimeRange {
                    id: time
                    width: parent.width
                    visible: panel.controls.canSeek
                    to: Math.max(1, panel.controls.duration)
                    value: panel.controls.position
                    Keys.onDownPressed: play.forceActiveFocus(Qt.OtherFocusReason)
                    onMoved: {
                        panel.controls.Scrub(value)
                        if (pressed) lastKey.stop()
                        else lastKey.restart()
                    }
                    onPressedChanged: if (!pressed) panel.controls.EndScrubbing()

                    // Seeks after the last press of an arrow key. A key that is held repeats faster than this.
                    Timer { id: lastKey; interval: 700; onTriggered: panel.controls.EndScrubbing() }
                }
                Column {
                    x: Math.max(0, Math.min(line.width - width, time.visualPosition * line.width - width / 2))
                    anchors { bottom: parent.top; bottomMargin: Theme.s2 }
                    spacing: Theme.s2
                    visible: panel.controls.isScrubbing

                    Rectangle {
                        width: 220
                        height: 125
                        radius: Theme.radius + 2
                        color: Theme.text
                        visible: panel.controls.preview

                        Picture { anchors { fill: parent; margins: 2 } source: panel.controls.preview }
                    }
                    TimeLabel {
                        anchors.horizontalCenter: parent.horizontalCenter
                        text: panel.controls.elapsed
                        color: Theme.text
                    }
                }
            }
            TimeLabel {
                id: remaining
                anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                text: panel.controls.remaining
                widestText: "\u2212" + panel.controls.total
                horizontalAlignment: Text.AlignRight
                color: Theme.textSoft
            }
        }
        Item {
            width: parent.width
            height: others.y + others.height + (isStacked ? 0 : 8)

            // Whether the window is too narrow for all buttons in one row.
            readonly property real behindMiddle: transport.width - play.x - play.width / 2
            readonly property bool isStacked: 2 * (behindMiddle + others.width) > width
            Keys.onUpPressed: event => panel.goToTime(event)

            Row {
                id: transport
                x: Math.min(parent.width / 2 + parent.behindMiddle, parent.width) - width      // centres "Play"
                height: 64
                spacing: Theme.narrow ? Theme.s2 : Theme.s3

                PanelButton {
                    anchors.verticalCenter: parent.verticalCenter
                    glyph: "skip-start-fill"
                    text: qsTr("Previous")
                    enabled: panel.controls.canSkipPrevious
                    onClicked: panel.controls.SkipPrevious()
                }
                PanelButton {
                    anchors.verticalCenter: parent.verticalCenter
                    glyph: "arrow-counterclockwise"
                    text: qsTr("Back 10 seconds")
                    enabled: panel.controls.canStep
                    onClicked: panel.controls.StepBack()
                }
                ActionButton {
                    id: play
                    implicitHeight: 64
                    focus: true
                    enabled: panel.controls.canPlay
                    display: AbstractButton.IconOnly
                    glyph: panel.controls.isPlaying ? "pause-fill" : "play-fill"
                    glyphSize: 30
                    text: panel.controls.isPlaying ? qsTr("Pause") : qsTr("Play")
                    foreground: Theme.ink
                    background: Rectangle {
                        radius: height / 2
                        color: Theme.text
                        StateLayer { control: parent.parent; radius: parent.radius; tint: Theme.ink }
                    }
                    onClicked: panel.controls.TogglePlayPause()
                }
                PanelButton {
                    anchors.verticalCenter: parent.verticalCenter
                    glyph: "stop-fill"
                    text: qsTr("Stop")
                    visible: panel.controls.canStop
                    onClicked: panel.controls.Stop()
                }
                PanelButton {
                    anchors.verticalCenter: parent.verticalCenter
                    glyph: "arrow-clockwise"
                    text: qsTr("Forward 30 seconds")
                    enabled: panel.controls.canStep
                    onClicked: panel.controls.StepForward()
                }
                PanelButton {
                    anchors.verticalCenter: parent.verticalCenter
                    glyph: "skip-end-fill"
                    text: qsTr("Next")
                    enabled: panel.controls.canSkipNext
                    onClicked: panel.controls.SkipNext()
                }
            }
            Row {
                id: others
                x: parent.isStacked ? (parent.width - width) / 2 : parent.width - width + Theme.s3
                y: parent.isStacked ? 64 : 8

                PanelButton {
                    glyph: "list-ol"
                    text: qsTr("Play queue")
                    visible: panel.dataSource.isPlayQueueButtonVisible
                    onClicked: panel.playQueueRequested(bottom.mapToItem(null, Qt.point(bottom.width, -Theme.s2)))
                }
                PanelButton {
                    id: volumeButton
                    glyph: panel.controls.isMuted ? "volume-mute" : "volume-up"
                    text: qsTr("Volume")
                    enabled: panel.controls.canSetVolume
                    onClicked: volume.toggle()

                    PlayerFlyout {
                        id: volume
                        name: volumeButton.text
                        row: others
                        controls: panel.controls

                        Row {
                            spacing: Theme.s2

                            IconButton {
                                glyph: volumeButton.glyph
                                text: panel.controls.isMuted ? qsTr("Unmute") : qsTr("Mute")
                                onClicked: panel.controls.isMuted = !panel.controls.isMuted
                            }
                            Range {
                                anchors.verticalCenter: parent.verticalCenter
                                focus: true
                                to: 100
                                keyStep: 5
                                wheelEnabled: true
                                value: panel.controls.volumePercent
                                Accessible.name: qsTr("Volume")
                                onMoved: panel.controls.volumePercent = Math.round(value)
                            }
                        }
                    }
                }
                PlayersButton { focusPolicy: Qt.TabFocus; command: panel.players; row: bottom }
                PanelButton {
                    glyph: "aspect-ratio"
                    text: qsTr("Zoom")
                    visible: panel.controls.hasPicture
                    checked: panel.controls.isZoomed
                    onClicked: panel.controls.isZoomed = !panel.controls.isZoomed
                }
                PanelButton {
                    glyph: Theme.isFullScreen ? "fullscreen-exit" : "fullscreen"
                    text: Theme.isFullScreen ? qsTr("Exit full screen") : qsTr("Full screen")
                    onClicked: WindowState.ToggleFullScreenMode()
                }
                PanelButton {
                    id: more
                    glyph: "three-dots"
                    text: qsTr("Quality, audio, subtitles")
                    visible: panel.controls.hasPicture
                    onClicked: choices.toggle()

                    PlayerFlyout {
                        id: choices
                        name: more.text
                        row: others
                        controls: panel.controls

                        PlayerChoices {
                            room: panel.width - 2 * (choices.margins + choices.padding)
                            width: implicitWidth
                            height: Math.min(implicitHeight,
                                bottom.y - Theme.s2 - choices.topMargin - 2 * choices.padding)
                            card: choices.contentItem.parent
                            dataSource: panel.dataSource
                        }
                    }
                }
            }
        }
    }
}
