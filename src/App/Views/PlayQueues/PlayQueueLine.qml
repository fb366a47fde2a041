import QtQuick
import Tavu.App

// An item of a play queue. While the user drags it, it follows the pointer, and the others make room.
ItemRow {
    id: line

    required property var lines                        // the PlayQueueLines
    required property NumberedEpisodeDataSource item
    readonly property PlayQueuePageDataSource list: lines.list

    title: item.title
    subtitle: (item.subtitle + " " + item.episodeTitle).trim()
    picture: item.thumb
    pictureHeight: list.isMusic ? 48 : 60
    ratio: list.isMusic ? 1 : Theme.posterRatio
    glyph: list.isMusic ? "music-note-beamed" : "film"
    current: item.isCurrentPlayQueueItem
    Accessible.description: current ? qsTr("Playing") : ""
    z: handle.pressed ? 1 : 0
    transform: Translate { y: handle.pressed ? handle.heldTop - line.y : 0 }
    Keys.onPressed: event => {
        const modifiers = event.modifiers & ~Qt.KeypadModifier
        const step = event.key === Qt.Key_Up ? -1 : event.key === Qt.Key_Down ? 1 : 0
        event.accepted = step !== 0 && modifiers === Qt.ControlModifier || event.key === Qt.Key_Delete && !modifiers
        // An item that was out of sight, or not marked, is only shown by the first press.
        if (!event.accepted || InputMode.HasJustShownFocus() || lines.scroller?.scrollBackTo(line))
            return
        if (step) lines.move(item, step)
        else list.Delete(item)
    }

    Card { parent: line; anchors.fill: parent; z: -1; radius: Theme.radius; visible: handle.pressed }
    Loader {
        anchors.verticalCenter: parent.verticalCenter
        active: line.current
        visible: active
        // A Loader of Qt 6.4 cannot create bound components.
        sourceComponent: PlayingGlyph { moving: line.list.isSounding }   // qmllint disable unqualified
    }
    TileButton {
        anchors.verticalCenter: parent.verticalCenter
        glyph: "trash"
        text: line.list.isPlaylist ? qsTr("Remove from playlist") : qsTr("Remove from queue")
        visible: line.item.canEdit
        onClicked: if (!line.lines.isClickAccidental) line.list.Delete(line.item)
        onDoubleClicked: {}                            // counts as one click, or it would also remove the next item
    }
    MouseArea {
        id: handle

        property NumberedEpisodeDataSource held
        property PlayQueuePageDataSource heldList      // outlives the page
        property real hold: 0                          // where the pointer holds the line
        property real heldTop: 0                       // the top of the line while it is dragged
        property real pointer: 0                       // in the visible part of the list, which may scroll

        function follow() {
            const y = line.lines.scroller.mapToItem(line.view, 0, pointer).y
            heldTop = Math.max(0, Math.min(y - hold, line.view.height - line.height))
            const place = Math.round(heldTop / line.height)
            if (held && held === line.item && place !== held.number) line.list.Move(held, place)
        }
        function drop() {
            if (held) heldList.Drop(held)
            held = null
            if (line.lines) line.lines.isDragging = false
        }

        width: Theme.control
        height: line.height
        visible: line.list.canEdit
        preventStealing: true
        cursorShape: Qt.SizeVerCursor
        Accessible.ignored: true                       // the menu of the line does the same
        onPressed: mouse => {
            held = line.item
            heldList = line.list
            line.lines.isDragging = true
            line.view.currentIndex = held.number       // the current item keeps its tile, also out of sight
            line.focus = true
            line.list.Move(held, held.number)          // from now on, answers of the server do not move the items
            hold = mapToItem(line, 0, mouse.y).y
            heldTop = line.y
            pointer = mapToItem(line.lines.scroller, 0, mouse.y).y
        }
        onPositionChanged: mouse => {
            pointer = mapToItem(line.lines.scroller, 0, mouse.y).y
            follow()
        }
        onReleased: drop()
        onCanceled: drop()
        Component.onDestruction: drop()

        Icon { anchors.centerIn: parent; glyph: "grip-vertical"; size: 18; color: Theme.textFaint }
        // Scrolls the list while the pointer is at its upper or lower edge.
        Timer {
            interval: 16
            repeat: true
            running: handle.pressed
            onTriggered: {
                const scroller = line.lines.scroller
                const way = handle.pointer < line.height ? -8 : handle.pointer > scroller.height - line.height ? 8 : 0
                if (way) scroller.scrollBy(way, false)
                handle.follow()                        // also when the wheel has turned
            }
        }
    }
}
