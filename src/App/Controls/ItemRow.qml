import QtQuick
import QtQuick.Controls.Basic
import Tavu.App

// A thing in a list with its picture or symbol and up to three lines of text. What is placed inside
// comes to stand at its end.
AbstractButton {
    id: row

    property string title
    property string subtitle
    property string detail
    property string picture
    property string glyph: "film"
    property real ratio: 1
    property int pictureHeight: 48
    property bool round: false
    property bool current: false               // this one plays, or this one is chosen
    property real progress: 0
    property color detailColor: softColor
    default property alias end: tail.data

    readonly property color softColor: current ? Theme.text : Theme.textSoft   // glass takes contrast away

    implicitWidth: 360
    implicitHeight: Math.max(frame.height, texts.height) + 2 * Theme.s2
    leftPadding: Theme.s2
    rightPadding: Theme.s2
    opacity: enabled ? 1 : Theme.disabledOpacity
    Accessible.name: title + (subtitle ? ", " + subtitle : "") + (detail ? ", " + detail : "")
    Keys.onReturnPressed: row.clicked()

    background: Rectangle {
        radius: Theme.radius
        color: row.current ? Theme.glass : "transparent"

        StateLayer { control: row; gap: -3 }
    }

    Item {
        id: frame
        anchors { left: parent.left; leftMargin: row.leftPadding; verticalCenter: parent.verticalCenter }
        width: Math.round(row.pictureHeight * row.ratio)
        height: row.pictureHeight

        Picture { anchors.fill: parent; source: row.picture; glyph: row.glyph; radius: row.round ? height / 2 : Theme.radiusSmall + 2 }
    }
    Column {
        id: texts
        anchors { left: frame.right; leftMargin: Theme.s3; right: tail.left; rightMargin: Theme.s3; verticalCenter: parent.verticalCenter; verticalCenterOffset: row.progress > 0 ? -6 : 0 }
        spacing: 1

        component Line: PlainText {
            width: parent ? parent.width : 0
            font: Theme.caption
            color: Theme.textSoft
            elide: Text.ElideRight
            horizontalAlignment: Text.AlignLeft
            visible: text
        }
        Line { text: row.title; font: Theme.label; color: row.current ? Theme.accent : Theme.text }
        Line { text: row.subtitle; color: row.softColor }
        Line { text: row.detail; color: row.detailColor }
    }
    ProgressLine {
        anchors { left: texts.left; right: texts.right; top: texts.bottom; topMargin: Theme.s2 }
        visible: row.progress > 0
        value: row.progress
    }
    Row {
        id: tail
        anchors { right: parent.right; rightMargin: row.rightPadding; verticalCenter: parent.verticalCenter }
        spacing: Theme.s1
    }
}
