import QtQuick
import Tavu.App

// One film, show, album, photo or person in a row or a grid: a picture, two lines of text, and how
// far the viewer got. Only the picture grows and carries the ring; the texts stay still.
// A click opens the item. Where a row is there for going on, the round button does so at once.
Tile {
    id: tile

    property string title
    property string subtitle
    property string picture
    property string glyph: "film"
    property string badge              // a symbol in the corner, for what is true of few
    property real ratio: Theme.posterRatio
    property int lines: 2              // of text
    property real progress: 0          // 0 to 1; the bar shows only in between
    property int unwatched: 0          // episodes left of a show or season
    property bool fresh: false         // a film not seen yet
    property bool resumable: false
    property bool person: false

    signal playRequested

    readonly property real corner: person ? width / 2 : Theme.radius

    implicitWidth: Theme.posterWidth
    implicitHeight: lines === 0 ? frame.height : lines === 1 ? name.y + name.height : facts.y + facts.height
    Accessible.name: subtitle ? title + ", " + subtitle : title
    onIsLitChanged: if (isLit) states.active = true

    Item {
        id: frame
        width: tile.width
        height: Math.round(width / tile.ratio)
        scale: tile.pressed ? 0.98 : tile.isLit ? 1.03 : 1

        Behavior on scale { NumberAnimation { duration: Theme.calm; easing.type: Theme.arrive } }

        Picture { anchors.fill: parent; source: tile.isReady ? tile.picture : ""; glyph: tile.glyph; radius: tile.corner }
        Loader {
            id: states                 // made when the pointer or the keyboard comes by for the first time
            anchors.fill: parent
            active: false
            sourceComponent: StateLayer { control: tile; radius: tile.corner }
        }
        Loader {
            anchors.fill: parent
            active: tile.progress > 0 || tile.resumable || tile.unwatched > 0 || tile.badge || tile.isSelecting
            sourceComponent: marks
        }
    }
    Rectangle {
        anchors { left: parent.left; verticalCenter: name.verticalCenter }
        width: 6
        height: 6
        radius: 3
        color: Theme.accent
        visible: tile.fresh
    }
    PlainText {
        id: name
        anchors { left: parent.left; leftMargin: tile.fresh ? 13 : 0; right: parent.right }
        y: frame.height + Theme.s3
        text: tile.title
        font: Theme.label
        color: Theme.text
        elide: Text.ElideRight
        horizontalAlignment: tile.person ? Text.AlignHCenter : Text.AlignLeft
        visible: tile.lines > 0
    }
    PlainText {
        id: facts
        anchors { left: parent.left; right: parent.right }
        y: name.y + name.height + 2
        text: tile.subtitle
        font: Theme.caption
        color: Theme.textSoft
        elide: Text.ElideRight
        horizontalAlignment: name.horizontalAlignment
        visible: tile.lines > 1
    }

    // How far one got, how much is left, a symbol, and the tick while several are being chosen.
    Component {
        id: marks

        Item {
            Rectangle {
                id: resume
                anchors { left: parent.left; bottom: parent.bottom; margins: Theme.s2 }
                width: 36
                height: 36
                radius: 18
                color: tile.isLit ? Theme.accent : Theme.scrim
                visible: tile.resumable && !tile.isSelecting

                Icon { anchors.centerIn: parent; glyph: "play-fill"; color: tile.isLit ? Theme.accentInk : Theme.text }
                MouseArea {
                    anchors { fill: parent; margins: -Theme.s1 }
                    Accessible.role: Accessible.Button
                    Accessible.name: qsTr("Play")
                    onClicked: tile.playRequested()
                }
            }
            ProgressLine {
                anchors {
                    left: resume.visible ? resume.right : parent.left
                    right: parent.right
                    bottom: parent.bottom
                    margins: Theme.s3
                    bottomMargin: resume.visible ? 24 : Theme.s3
                }
                visible: tile.progress > 0 && tile.progress < 1
                value: tile.progress
            }
            Rectangle {
                anchors { top: parent.top; right: parent.right; margins: Theme.s2 }
                width: Math.max(height, count.implicitWidth + Theme.s3)
                height: 24
                radius: 12
                color: Theme.scrim
                visible: tile.unwatched > 0 || tile.badge

                PlainText {
                    id: count
                    anchors.centerIn: parent
                    text: tile.unwatched > 0 ? tile.unwatched : ""
                    font: Theme.badge
                    color: Theme.text
                }
                Icon { anchors.centerIn: parent; glyph: tile.badge; size: 14; visible: !count.text }
            }
            Rectangle {
                anchors { top: parent.top; left: parent.left; margins: Theme.s2 }
                width: 28
                height: 28
                radius: 14
                color: tile.isSelected ? Theme.accent : Theme.scrim
                border { width: tile.isSelected ? 0 : 2; color: Theme.text }
                visible: tile.isSelecting

                Icon { anchors.centerIn: parent; glyph: "check-lg"; size: 16; color: Theme.accentInk; visible: tile.isSelected }
            }
        }
    }
}
