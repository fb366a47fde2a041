import QtQuick
import QtQuick.Templates
import Tavu.App

// The current song, by its cover or its lyrics, and the play queue. A narrow window shows one of them at a time.
FocusScope {
    id: player

    required property MusicPlayerPage page
    required property MusicPlayerPageDataSource dataSource
    readonly property MusicPlayerItemDataSource track: dataSource.nowPlaying
    readonly property bool isEmpty: !track
    readonly property bool hasLyric: dataSource.isLyricShown && (track?.hasLyrics ?? false)
    // Too narrow for the player and the queue side by side.
    readonly property bool isTight: width < 860
    onIsTightChanged: page.isQueueInFront = false
    readonly property bool isQueueShown: (isTight ? page.isQueueInFront : dataSource.isPlaylistOpen) && !isEmpty
    function showQueue(isOpen: bool) {
        if (isTight) page.isQueueInFront = isOpen
        else dataSource.isPlaylistOpen = isOpen
    }
    // The focus moves from the button that opens the queue to the one that closes it, and back from anywhere in the
    // queue.
    onIsQueueShownChanged: {
        const opener = corner.hasRoom ? cornerOpen : open
        if (isQueueShown && (open.activeFocus || cornerOpen.activeFocus)) close.forceActiveFocus(Qt.TabFocusReason)
        else if (!isQueueShown && queue.activeFocus) opener.forceActiveFocus(Qt.TabFocusReason)
    }
    // For an arrow key that no control of one side has used: towards the queue, it leads to the song that plays or had
    // the focus last, or to one in sight, and from there back to the button that had it. Most buttons have no song
    // beside them.
    function cross(event: KeyEvent, side: Item, other: Item, isRight: bool) {
        event.accepted = event.key === (isRight !== LayoutMirroring.enabled ? Qt.Key_Right : Qt.Key_Left) &&
            !(event.modifiers & ~Qt.KeypadModifier) && stage.visible && queue.visible
        if (event.accepted && !TwoDimensionalKeyboardNavigation.Move(side, event.key)) InputMode.EnterPart(other)
    }
    readonly property real footHeight: stage.visible
        ? height - stage.y - column.y - (stage.isLow ? head.height : names.y)
        : 0

    component Key: IconButton { anchors.verticalCenter: parent.verticalCenter; glyphSize: 24 }
    // Stands in the heading of the queue or, while that is closed, where there is room.
    component Players: PlayersButton { implicitWidth: Theme.control; implicitHeight: Theme.control; glyphSize: 20 }
    component Link: ActionButton {
        implicitHeight: 28
        leftPadding: 0
        rightPadding: 0
        flat: true
        font: Theme.body
        foreground: Theme.textSoft
    }

    focus: true

    PageMessage {
        anchors.centerIn: parent
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        visible: player.isEmpty
        glyph: "music-note-beamed"
        title: qsTr("Nothing is playing")
        text: qsTr("Play an album, artist or song. The music continues while you browse.")
    }

    FocusScope {
        id: stage
        // The cover's side, above the names or beside them. It is beside them where it would otherwise be narrower than
        // the buttons and not much larger; cover and names then share the width.
        readonly property real sideAbove: Math.max(0, Math.min(height - 240, width))
        readonly property real sideBeside: Math.min(height - 176, (width - Theme.s5) / 2)
        readonly property bool isLow: sideAbove < column.least && sideBeside > Math.max(208, 0.8 * sideAbove)
        readonly property real side: isLow ? sideBeside : sideAbove
        readonly property real leastOfLyric: 120
        anchors {
            left: parent.left
            right: player.isTight || !queue.visible ? parent.right : queue.left
            top: parent.top
            bottom: parent.bottom
            margins: Theme.narrow ? Theme.s4 : Theme.s5
        }
        focus: true
        visible: !player.isEmpty && !(player.isTight && player.isQueueShown)
        Keys.onPressed: event => player.cross(event, stage, lines, true)

        Column {
            id: column
            anchors { horizontalCenter: parent.horizontalCenter; verticalCenter: parent.verticalCenter }
            // The least width that has room for all buttons and, unless the window is narrow, for the volume.
            readonly property real least: player.dataSource.hasSteps ? (Theme.narrow ? 388 : 440)
                : Theme.narrow ? 328
                : 380
            width: stage.isLow ? 2 * stage.side + Theme.s5 : Math.max(stage.side, Math.min(stage.width, least))

            Item {
                id: head
                width: parent.width
                height: stage.isLow ? cover.height + Theme.s4 : cover.height + names.height

                Item {
                    id: cover
                    anchors { left: parent.left; leftMargin: stage.isLow ? 0 : (parent.width - width) / 2 }
                    width: player.hasLyric && !stage.isLow ? parent.width : stage.side
                    height: visible ? stage.side : 0
                    visible: stage.side > (player.hasLyric ? stage.leastOfLyric : 200)

                    AlbumArtSkipper {
                        anchors.fill: parent
                        visible: !player.hasLyric
                        previousSongImage: player.dataSource.previousImage
                        currentSongImage: player.track?.image ?? ""
                        nextSongImage: player.dataSource.nextImage
                        onSkipPrevious: player.page.SkipPrevious()
                        onSkipNext: player.page.SkipNext()
                    }
                    Lyrics {
                        anchors.fill: parent
                        visible: player.hasLyric
                        page: player.page
                        dataSource: player.dataSource
                    }
                }
                Item {
                    id: names
                    anchors.right: parent.right
                    y: stage.isLow ? (cover.height - height - actions.height) / 2 : cover.height
                    width: stage.isLow ? stage.side : parent.width
                    height: title.isLong ? 88 : 80

                    PlainText {
                        id: title
                        // Has two lines of smaller letters then. The title of a movement often ends with what tells it
                        // from the others.
                        readonly property bool isLong: large.advanceWidth(text) > width
                        anchors { left: parent.left; right: makers.right; bottom: makers.top }
                        text: player.track?.title ?? ""
                        font: isLong || Theme.narrow || makers.width < 220 ? Theme.title : Theme.headline
                        color: Theme.text
                        elide: Text.ElideRight
                        wrapMode: Text.Wrap
                        maximumLineCount: isLong ? 2 : 1
                        horizontalAlignment: Text.AlignLeft
                        Accessible.role: Accessible.Heading

                        FontMetrics { id: large; font: Theme.headline }
                        HoverHandler { id: pointer }
                        Loader {
                            active: pointer.hovered && title.truncated
                            sourceComponent: Tip { control: title; text: title.text }   // qmllint disable unqualified
                        }
                    }
                    Row {
                        id: makers
                        anchors {
                            left: parent.left
                            right: stage.isLow ? parent.right : actions.left
                            bottom: parent.bottom
                        }
                        height: 28

                        // On a compilation, the artist of the album is not that of the song.
                        PlainText {
                            id: performer
                            readonly property string name: player.track?.artist ?? ""
                            width: Math.min(implicitWidth, makers.width)
                            height: 28
                            text: name + dot.text
                            font: Theme.body
                            color: Theme.text
                            elide: Text.ElideRight
                            verticalAlignment: Text.AlignVCenter
                            visible: name && name !== artist.text
                            Accessible.name: name
                        }
                        Link {
                            id: artist
                            readonly property real room: makers.width - (performer.visible ? performer.width : 0)
                            width: Math.min(implicitWidth, room)
                            visible: room > 24
                            text: player.track?.albumArtist ?? ""
                            onClicked: player.page.OpenArtist()
                        }
                        PlainText {
                            id: dot
                            text: "  ·  "
                            font: Theme.body
                            color: Theme.textSoft
                            height: 28
                            verticalAlignment: Text.AlignVCenter
                            visible: album.visible
                        }
                        Link {
                            id: album
                            width: Math.min(implicitWidth, artist.room - artist.width - dot.width)
                            visible: text && width > 24
                            text: player.track?.album ?? ""
                            onClicked: player.page.OpenAlbum()
                        }
                    }
                    Row {
                        id: actions
                        // Leaves room for the focus ring.
                        anchors {
                            right: parent.right
                            rightMargin: stage.isLow ? parent.width - width + Theme.s3
                                : Theme.narrow ? -Theme.s2
                                : -Theme.s3
                        }
                        y: stage.isLow ? parent.height : (parent.height - height) / 2

                        IconButton {
                            glyph: "camera-video"
                            text: qsTr("Music video")
                            visible: player.track?.hasMusicVideo ?? false
                            onClicked: player.page.PlayMusicVideo()
                        }
                        IconButton {
                            glyph: "chat-quote"
                            text: qsTr("Lyrics")
                            checked: player.dataSource.isLyricShown
                            visible: (player.track?.hasLyrics ?? false) && stage.side > stage.leastOfLyric
                            onClicked: player.dataSource.isLyricShown = !player.dataSource.isLyricShown
                        }
                        IconButton {
                            id: share
                            glyph: "share"
                            text: qsTr("Share")
                            onClicked: player.page.Share(share.mapToItem(null, 0, 0, share.width, share.height))
                        }
                        Players { command: player.page.players; visible: open.visible && keys.hasVolumeLine }
                        IconButton {
                            id: open
                            glyph: "list-ol"
                            text: qsTr("Play queue")
                            visible: !queue.visible && !corner.hasRoom
                            onClicked: player.showQueue(true)
                        }
                    }
                }
            }
            Item {
                width: parent.width
                height: 60
                LayoutMirroring.enabled: false                 // time runs from left to right in all languages
                LayoutMirroring.childrenInherit: true

                TimeRange {
                    id: time
                    width: parent.width
                    y: Theme.s2
                    enabled: player.dataSource.canSeek
                    to: Math.max(1, player.dataSource.duration)
                    // As in a film, and not to the first button below.
                    Keys.onDownPressed: event => {
                        event.accepted = play.enabled
                        if (play.enabled) play.forceActiveFocus(Qt.OtherFocusReason)
                    }
                    onMoved: if (!pressed) player.page.Seek(value)
                    onPressedChanged: if (!pressed) player.page.Seek(value)

                    Binding on value {
                        when: !time.pressed
                        value: player.dataSource.progress
                        restoreMode: Binding.RestoreNone
                    }
                }
                PlainText {
                    anchors { left: parent.left; top: time.bottom }
                    text: player.dataSource.progressText
                    font: Theme.caption
                    color: Theme.textSoft
                }
                PlainText {
                    anchors { right: parent.right; top: time.bottom }
                    text: player.dataSource.remainingText
                    font: Theme.caption
                    color: Theme.textSoft
                }
            }
            Item {
                id: keys
                readonly property bool hasVolumeLine: !Theme.narrow && width >= column.least
                readonly property real room: (width - middle.width) / 2            // at each side of the middle buttons
                width: parent.width
                height: 64
                LayoutMirroring.enabled: false
                LayoutMirroring.childrenInherit: true

                Row {
                    anchors { left: parent.left; leftMargin: -Theme.s3; verticalCenter: parent.verticalCenter }

                    IconButton {
                        glyph: "shuffle"
                        text: qsTr("Shuffle")
                        checked: player.dataSource.isShuffled
                        enabled: player.dataSource.canShuffle
                        onClicked: player.page.ToggleShuffle()
                    }
                    IconButton {
                        enabled: player.dataSource.canRepeat
                        glyph: player.dataSource.repeat === MusicPlayerPageDataSource.One ? "repeat-1" : "repeat"
                        text: player.dataSource.repeat === MusicPlayerPageDataSource.One ? qsTr("Repeat song")
                            : qsTr("Repeat")
                        checked: player.dataSource.repeat !== MusicPlayerPageDataSource.None
                        onClicked: player.page.ChangeRepeat()
                    }
                }
                Row {  // the outer buttons come and go with the songs, so that the others keep their places
                    id: middle
                    anchors.centerIn: parent
                    height: 64
                    spacing: player.dataSource.hasSteps && keys.width < 500 ? 0 : Theme.s3

                    Key {
                        glyph: "arrow-counterclockwise"
                        text: qsTr("Back 10 seconds")
                        visible: player.dataSource.hasSteps && column.width >= 388
                        enabled: player.dataSource.canStep
                        onClicked: player.page.StepBack()
                    }
                    Key {
                        glyph: "skip-start-fill"
                        text: qsTr("Previous")
                        enabled: player.dataSource.canSkipPrevious
                        onClicked: player.page.SkipPrevious()
                    }
                    ActionButton {
                        id: play
                        implicitHeight: 64
                        focus: true
                        enabled: player.dataSource.canPlay
                        display: AbstractButton.IconOnly
                        glyph: player.dataSource.isPlaying ? "pause-fill" : "play-fill"
                        glyphSize: 30
                        text: player.dataSource.isPlaying ? qsTr("Pause") : qsTr("Play")
                        toolTip: player.dataSource.isPlaying ? qsTr("Pause (Ctrl+P)") : qsTr("Play (Ctrl+P)")
                        foreground: Theme.ink
                        background: Rectangle {
                            radius: height / 2
                            color: Theme.text
                            StateLayer { control: play; radius: play.height / 2; tint: Theme.ink }
                        }
                        onClicked: player.page.PlayPause()
                    }
                    Key {
                        glyph: "skip-end-fill"
                        text: qsTr("Next")
                        enabled: player.dataSource.canSkipNext
                        onClicked: player.page.SkipNext()
                    }
                    Key {
                        glyph: "arrow-clockwise"
                        text: qsTr("Forward 30 seconds")
                        visible: player.dataSource.hasSteps && column.width >= 388
                        enabled: player.dataSource.canStep
                        onClicked: player.page.StepForward()
                    }
                }
                Row {
                    anchors {
                        right: parent.right
                        rightMargin: keys.hasVolumeLine ? 0 : -Theme.s3
                        verticalCenter: parent.verticalCenter
                    }
                    spacing: keys.hasVolumeLine ? Theme.s1 : 0

                    Players {
                        command: player.page.players
                        anchors.verticalCenter: parent.verticalCenter
                        visible: open.visible && !keys.hasVolumeLine
                    }
                    IconButton {
                        id: mute
                        anchors.verticalCenter: parent.verticalCenter
                        glyph: player.dataSource.isMuted ? "volume-mute" : "volume-up"
                        text: player.dataSource.isMuted ? qsTr("Unmute") : qsTr("Mute")
                        enabled: player.dataSource.canSetVolume
                        onClicked: player.page.ToggleMute()
                    }
                    Range {
                        anchors.verticalCenter: parent.verticalCenter
                        implicitWidth: Math.min(88, keys.room - mute.width - Theme.s1)
                        visible: keys.hasVolumeLine
                        enabled: player.dataSource.canSetVolume
                        to: 100
                        keyStep: 5
                        wheelEnabled: true
                        value: player.dataSource.volume
                        Accessible.name: qsTr("Volume")
                        onMoved: player.page.SetVolume(Math.round(value))
                        onEndPassed: event => player.cross(event, stage, lines, true)
                    }
                    PlainText {
                        width: 28
                        anchors.verticalCenter: parent.verticalCenter
                        visible: keys.hasVolumeLine && keys.room > 168
                        text: player.dataSource.volume
                        font: Theme.caption
                        color: Theme.textSoft
                        horizontalAlignment: Text.AlignRight
                    }
                }
            }
        }
    }

    // The buttons of the queue's heading, at the same place while the queue is closed.
    Row {
        id: corner
        anchors { right: queue.right; top: queue.top; margins: Theme.s3 }
        visible: !queue.visible && (player.isEmpty || hasRoom)

        readonly property bool hasRoom: (player.width - column.width) / 2 > width + 2 * Theme.s5

        Players { command: player.page.players }
        IconButton {
            id: cornerOpen
            glyph: "list-ol"
            text: qsTr("Play queue")
            visible: !player.isEmpty
            onClicked: player.showQueue(true)
        }
    }
    FocusScope {
        id: queue
        anchors {
            right: parent.right
            top: parent.top
            bottom: parent.bottom
            margins: Theme.narrow ? Theme.s2 : Theme.s5
            topMargin: Theme.s2
        }
        width: player.isTight ? parent.width - 2 * anchors.margins : 392
        visible: player.isQueueShown
        Keys.onPressed: event => player.cross(event, queue, stage, false)

        Rectangle { anchors.fill: parent; radius: Theme.radiusLarge; color: Qt.rgba(0, 0, 0, 0.28) }
        PlainText {
            anchors { left: parent.left; leftMargin: Theme.s5; verticalCenter: close.verticalCenter }
            text: qsTr("Play queue")
            font: Theme.title
            color: Theme.text
            Accessible.role: Accessible.Heading
        }
        Players { command: player.page.players; anchors { right: close.left; verticalCenter: close.verticalCenter } }
        IconButton {
            id: close
            anchors { right: parent.right; top: parent.top; margins: Theme.s3 }
            glyph: "list-ol"
            text: qsTr("Play queue")
            checked: true
            onClicked: player.showQueue(false)
        }
        RowsView {
            anchors { fill: parent; topMargin: 64; leftMargin: Theme.s2; rightMargin: Theme.s2; bottomMargin: Theme.s2 }
            margin: 0
            clip: true

            PlayQueueLines {
                id: lines
                width: parent.width
                list: player.dataSource
                onVisibleChanged: if (visible) showCurrent()
                Component.onCompleted: showCurrent()

                Connections {
                    target: player.dataSource
                    function onNowPlayingChanged() { lines.followCurrent() }
                }
            }
        }
    }
    MessageBar {
        anchors { horizontalCenter: parent.horizontalCenter; top: parent.top; topMargin: Theme.s4 }
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        message: player.dataSource.failure
        floating: true
        closable: true
    }
}
