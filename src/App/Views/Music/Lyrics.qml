pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// The lyrics of a song. Timed lyrics scroll with it until the user scrolls them; a click on a line seeks to it.
FocusScope {
    id: lyrics

    required property MusicPlayerPage page
    required property MusicPlayerPageDataSource dataSource
    readonly property MusicPlayerItemDataSource track: dataSource.nowPlaying
    readonly property LyricDataSource lyric: track?.activeLyric ?? null
    readonly property bool isTimed: lyric?.isTimed ?? false

    // The next song may have no lyrics.
    onVisibleChanged: if (!visible && activeFocus && parent?.visible) InputMode.PassFocusOn(lyrics)

    // Takes the focus in place of the list, which would hand it to the current line.
    Rectangle {
        id: card
        anchors.fill: parent
        radius: Theme.radiusLarge
        color: Qt.rgba(0, 0, 0, 0.28)
        activeFocusOnTab: lines.contentHeight > lines.height
        Accessible.role: Accessible.StaticText
        Accessible.name: qsTr("Lyrics")

        // A remote control has only the arrows to scroll with. At either end, they lead on to the next control.
        function scroll(event: KeyEvent, distance: real) {
            const position = slide.running ? slide.to : lines.contentY
            const last = Math.max(lines.originY, lines.originY + lines.contentHeight - lines.height)
            const goal = Math.max(lines.originY, Math.min(last, position + distance))
            event.accepted = Math.abs(goal - position) >= 1
            if (!event.accepted) return
            lyrics.dataSource.isTimedLyricInSync = false
            slide.to = goal
            slide.restart()
        }
        Keys.onUpPressed: event => scroll(event, -lines.height / 2)
        Keys.onDownPressed: event => scroll(event, lines.height / 2)

        NumberAnimation {
            id: slide
            target: lines
            property: "contentY"
            duration: Theme.calm
            easing.type: Theme.arrive
        }
        StateLayer { control: card; radius: card.radius }
    }
    BusyLine {
        anchors {
            left: parent.left
            right: parent.right
            top: parent.top
            leftMargin: card.radius
            rightMargin: card.radius
        }
        running: lyrics.lyric?.isFetching ?? false
    }
    ListView {
        id: lines
        anchors {
            fill: parent
            leftMargin: Theme.narrow ? Theme.s4 : Theme.s6
            rightMargin: anchors.leftMargin
            topMargin: Theme.s5
            bottomMargin: lyrics.isTimed ? Theme.s3 + Theme.control : Theme.s5
        }
        clip: true
        spacing: Theme.s4
        model: lyrics.lyric?.lines ?? []
        // While the user reads elsewhere there is none: a ListView scrolls to every line that becomes current.
        currentIndex: lyrics.dataSource.isTimedLyricInSync ? lyrics.lyric?.reachedLine ?? -1 : -1
        highlightFollowsCurrentItem: lyrics.isTimed && lyrics.dataSource.isTimedLyricInSync
        highlightRangeMode: highlightFollowsCurrentItem ? ListView.ApplyRange : ListView.NoHighlightRange
        // Keeps the current line in the middle; in a low list it is at least visible as a whole.
        readonly property real lineHeight: currentItem?.height ?? 0
        preferredHighlightBegin: Math.min(0.4 * height, Math.max(0, (height - lineHeight) / 2))
        preferredHighlightEnd: Math.max(0.6 * height, preferredHighlightBegin + lineHeight)
        highlightMoveDuration: Theme.slow
        onMovementStarted: lyrics.dataSource.isTimedLyricInSync = false
        // ListView scrolls by itself only when the next line becomes current, not back to the start, after a resize or
        // when the user wants to follow again.
        function keepVisible() {
            if (!lyrics.isTimed || !lyrics.dataSource.isTimedLyricInSync) return
            if (currentIndex < 0) positionViewAtBeginning()
            else positionViewAtIndex(currentIndex, ListView.Center)
        }
        onCurrentIndexChanged: if (currentIndex < 0) keepVisible()
        onHighlightFollowsCurrentItemChanged: arranging.restart()
        onWidthChanged: arranging.restart()
        onHeightChanged: arranging.restart()
        ScrollBar.vertical: SlimScrollBar {}
        delegate: PlainText {
            id: line
            required property string modelData
            required property int index
            // Not `ListView.isCurrentItem`, since a ListView makes the first line of a new model current.
            readonly property bool isSung: !lyrics.isTimed || index === lyrics.lyric?.activeLine
            // How much of this line the edge of the list cuts off: such lines fade out instead of showing half letters.
            readonly property real hidden: Math.max(lines.contentY - y, y + height - lines.contentY - lines.height)
            width: lines.width
            opacity: height > lines.height / 2 ? 1 : 1 - hidden / Theme.s3
            text: modelData
            font: !lyrics.isTimed ? Theme.body
                : Theme.narrow || lines.height < 220 ? Theme.title
                : Theme.face(26, Font.Bold, -0.4)
            color: isSung ? Theme.text : Qt.alpha(Theme.text, 0.45)
            wrapMode: Text.WordWrap
            horizontalAlignment: Text.AlignLeft

            TapHandler { enabled: lyrics.isTimed; onTapped: lyrics.page.SeekToLyric(line.index) }
        }

        Timer { id: arranging; interval: 0; onTriggered: lines.keepVisible() }      // once the lines have new heights
        WheelHandler { blocking: false; onWheel: lyrics.dataSource.isTimedLyricInSync = false }
    }
    PlainText {
        anchors.centerIn: parent
        width: parent.width - 2 * Theme.s5
        visible: lyrics.lyric?.hasFailed ?? false
        text: qsTr("Couldn’t load the lyrics.")
        font: Theme.body
        color: Theme.textSoft
        wrapMode: Text.Wrap
        horizontalAlignment: Text.AlignHCenter
    }
    Row {
        anchors { left: parent.left; right: follow.left; bottom: parent.bottom; margins: Theme.s3 }
        spacing: Theme.s2

        // One button for each version of the lyrics.
        Repeater {
            model: (lyrics.track?.lyrics.count ?? 0) > 1 ? lyrics.track.lyrics.count : 0
            ActionButton {
                required property int index
                implicitHeight: 36
                flat: true
                text: index + 1
                checked: index === lyrics.track.activeLyricRow
                onClicked: lyrics.track.ChooseLyric(index)
            }
        }
        PlainText {
            anchors.verticalCenter: parent.verticalCenter
            visible: lyrics.lyric?.isFromLyricFind ?? false
            text: "LyricFind"
            font: Theme.caption
            color: Theme.textSoft
        }
    }
    IconButton {
        id: follow
        anchors { right: parent.right; bottom: parent.bottom; margins: Theme.s3 }
        glyph: "bullseye"
        text: qsTr("Follow along")
        visible: lyrics.isTimed
        checked: lyrics.dataSource.isTimedLyricInSync
        onClicked: lyrics.dataSource.isTimedLyricInSync = true
    }
}
