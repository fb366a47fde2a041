import QtQuick
import Tavu.App

// One film, show, album, photo or person in a row or a grid: a picture, two lines of text, and how
// far the viewer got. Only the picture grows and carries the ring; the texts stay still.
// A click opens the item. Where a row is there for going on, the round button does so at once.
Tile {
    id: tile

    property alias title: name.text
    property alias subtitle: facts.text
    property string picture
    property string glyph: "film"
    property string badge              // a symbol in the corner, for what is true of few
    property real ratio: Theme.posterRatio
    property int lines: 2              // to leave room for, with or without a text
    property real progress: 0          // 0 to 1; the bar shows only in between
    property int unwatched: 0          // episodes left of a show or season
    property bool fresh: false         // a film not seen yet
    property bool resumable: false
    property bool person: false

    property bool wasLit: false        // from then on it has what answers to pointer and keyboard

    signal playRequested

    implicitWidth: Theme.posterWidth
    implicitHeight: lines === 0 ? frame.height : lines === 1 ? name.y + name.height : facts.y + facts.height
    Accessible.name: subtitle ? title + ", " + subtitle : title
    onIsLitChanged: wasLit = true

    Item {
        id: frame
        width: tile.width
        height: Math.round(width / tile.ratio)

        Picture {
            id: art
            anchors.fill: parent
            source: tile.isReady ? tile.picture : ""
            glyph: tile.isReady ? tile.glyph : ""
            radius: tile.person ? tile.width / 2 : Theme.radius
        }
        Loader {
            anchors.fill: parent
            active: tile.wasLit || tile.progress > 0 || tile.resumable || tile.unwatched > 0 || tile.badge || tile.isSelecting
            // What only some tiles need, and what only some of those.
            // qmllint disable unqualified
            sourceComponent: Item {
                Loader {
                    anchors.fill: parent
                    active: tile.wasLit
                    sourceComponent: StateLayer {
                        property real size: tile.pressed ? 0.98 : tile.isLit ? 1.03 : 1

                        control: tile
                        radius: art.radius
                        onSizeChanged: frame.scale = size

                        Behavior on size { NumberAnimation { duration: Theme.calm; easing.type: Theme.arrive } }
                    }
                }
                Loader {
                    id: resume
                    anchors { left: parent.left; bottom: parent.bottom; margins: Theme.s2 }
                    active: tile.resumable && !tile.isSelecting
                    sourceComponent: Rectangle {
                        width: 36
                        height: 36
                        radius: 18
                        color: tile.isLit ? Theme.accent : Theme.scrim

                        Icon { anchors.centerIn: parent; glyph: "play-fill"; color: tile.isLit ? Theme.accentInk : Theme.text }
                        MouseArea {
                            anchors { fill: parent; margins: -Theme.s1 }
                            Accessible.role: Accessible.Button
                            Accessible.name: qsTr("Play")
                            onClicked: tile.playRequested()
                        }
                    }
                }
                ProgressLine {
                    anchors {
                        left: resume.active ? resume.right : parent.left
                        right: parent.right
                        bottom: parent.bottom
                        margins: Theme.s3
                        bottomMargin: resume.active ? 24 : Theme.s3
                    }
                    visible: tile.progress > 0 && tile.progress < 1
                    value: tile.progress
                }
                Loader {
                    anchors { top: parent.top; right: parent.right; margins: Theme.s2 }
                    active: tile.unwatched > 0 || tile.badge
                    sourceComponent: Rectangle {
                        width: Math.max(height, count.implicitWidth + Theme.s3)
                        height: 24
                        radius: 12
                        color: Theme.scrim

                        PlainText {
                            id: count
                            anchors.centerIn: parent
                            text: tile.unwatched > 0 ? tile.unwatched : ""
                            font: Theme.badge
                            color: Theme.text
                        }
                        Icon { anchors.centerIn: parent; glyph: count.text ? "" : tile.badge; size: 14 }
                    }
                }
                Loader {
                    anchors { top: parent.top; left: parent.left; margins: Theme.s2 }
                    active: tile.isSelecting
                    sourceComponent: Rectangle {
                        width: 28
                        height: 28
                        radius: 14
                        color: tile.isSelected ? Theme.accent : Theme.scrim
                        border { width: tile.isSelected ? 0 : 2; color: Theme.text }

                        Icon { anchors.centerIn: parent; glyph: tile.isSelected ? "check-lg" : ""; size: 16; color: Theme.accentInk }
                    }
                }
            }
            // qmllint enable unqualified
        }
    }
    Rectangle {
        anchors.left: parent.left
        y: name.y + 7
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
        font: Theme.label
        color: Theme.text
        elide: Text.ElideRight
        horizontalAlignment: tile.person ? Text.AlignHCenter : Text.AlignLeft
    }
    PlainText {
        id: facts
        y: name.y + name.height + 2
        width: tile.width
        font: Theme.caption
        color: Theme.textSoft
        elide: Text.ElideRight
        horizontalAlignment: name.horizontalAlignment
    }
}
