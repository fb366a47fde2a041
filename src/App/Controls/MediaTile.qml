import QtQuick
import QtQuick.Controls.Basic
import Tavu.App

// One film, show, album, photo or person in a row or a grid: a picture, two lines of text, and how
// far the viewer got. Only the picture grows and carries the ring; the texts stay still.
// A click opens the item. Where a row is there for going on, the round button does so at once.
AbstractButton {
    id: tile

    property string title
    property string subtitle
    property string picture
    property string glyph: "film"
    property real ratio: Theme.posterRatio
    property real progress: 0          // 0 to 1; the bar shows only in between
    property int unwatched: 0          // episodes left of a show or season
    property bool fresh: false         // a film not seen yet
    property bool resumable: false
    property bool person: false

    signal playRequested

    readonly property real corner: person ? width / 2 : Theme.radius
    readonly property int alignment: person ? Text.AlignHCenter : Text.AlignLeft

    implicitWidth: Theme.posterWidth
    implicitHeight: texts.y + texts.height
    focusPolicy: Qt.NoFocus            // a row or grid is one stop for Tab and hands the keyboard on
    Accessible.name: subtitle ? title + ", " + subtitle : title
    Keys.onReturnPressed: tile.clicked()
    Keys.onEnterPressed: tile.clicked()

    Item {
        id: frame
        width: tile.width
        height: Math.round(width / tile.ratio)
        scale: tile.pressed ? 0.98 : tile.hovered || states.ringed ? 1.03 : 1

        Behavior on scale { NumberAnimation { duration: Theme.calm; easing.type: Theme.arrive } }

        Picture { anchors.fill: parent; source: tile.picture; glyph: tile.glyph; radius: tile.corner }
        StateLayer { id: states; control: tile; radius: tile.corner }

        ActionButton {
            id: resume
            anchors { left: parent.left; bottom: parent.bottom; margins: Theme.s2 }
            display: AbstractButton.IconOnly
            implicitWidth: 36
            implicitHeight: 36
            glyph: "play-fill"
            text: qsTr("Play")
            focusPolicy: Qt.NoFocus
            highlighted: tile.hovered || states.ringed
            visible: tile.resumable
            background: Rectangle { radius: height / 2; color: resume.highlighted ? Theme.accent : Theme.scrim }
            onClicked: tile.playRequested()
        }

        Rectangle {
            anchors { top: parent.top; right: parent.right; margins: Theme.s2 }
            width: Math.max(height, count.implicitWidth + Theme.s3)
            height: 24
            radius: height / 2
            color: Theme.scrim
            visible: tile.unwatched > 0

            PlainText { id: count; anchors.centerIn: parent; text: tile.unwatched; font: Theme.badge; color: Theme.text }
        }

        ProgressLine {
            anchors { left: resume.visible ? resume.right : parent.left; right: parent.right; bottom: parent.bottom; margins: Theme.s3; bottomMargin: resume.visible ? 24 : Theme.s3 }
            visible: tile.progress > 0 && tile.progress < 1
            value: tile.progress
        }
    }

    Column {
        id: texts
        anchors { left: parent.left; right: parent.right }
        y: frame.height + Theme.s3
        spacing: 2

        Row {
            width: parent.width
            spacing: 7

            Rectangle { id: dot; y: 7; width: 6; height: 6; radius: 3; color: Theme.accent; visible: tile.fresh }
            PlainText {
                width: parent.width - (dot.visible ? dot.width + parent.spacing : 0)
                text: tile.title
                font: Theme.label
                color: Theme.text
                elide: Text.ElideRight
                horizontalAlignment: tile.alignment
            }
        }
        PlainText {
            width: parent.width
            text: tile.subtitle
            font: Theme.caption
            color: Theme.textSoft
            elide: Text.ElideRight
            horizontalAlignment: tile.alignment
            visible: text
        }
    }
}
