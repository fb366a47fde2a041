pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// A line of a list, with a picture or symbol and up to three lines of text. Items declared inside are placed at its
// end.
TileLine {
    id: row

    property string title
    property string subtitle
    property string detail
    property string picture
    property string glyph: "film"
    property string initials           // of a person, in place of the symbol
    property real ratio: 1
    property int pictureHeight: 48
    property bool round: false
    property real progress: 0
    property color titleColor: current ? Theme.accent : Theme.text
    property color detailColor: softColor
    default property alias end: tail.data

    implicitWidth: 360
    implicitHeight: Math.max(frame.height, texts.height) + 2 * Theme.s2
    Accessible.name: title + (subtitle ? ", " + subtitle : "") + (detail ? ", " + detail : "")

    component Line: InnerText {
        width: parent.width
        font: Theme.caption
        color: row.softColor
        elide: Text.ElideRight
        horizontalAlignment: Text.AlignLeft
        visible: text
    }

    Picture {
        id: frame
        anchors { left: parent.left; leftMargin: Theme.s2; verticalCenter: parent.verticalCenter }
        width: Math.round(row.pictureHeight * row.ratio)
        height: row.pictureHeight
        source: row.isReady ? row.picture : ""
        glyph: row.isReady ? row.glyph : ""
        initials: row.isReady ? row.initials : ""
        radius: row.round ? height / 2 : Theme.radiusSmall + 2
    }
    Column {
        id: texts
        anchors {
            left: frame.right
            right: tail.left
            margins: Theme.s3
            verticalCenter: parent.verticalCenter
            verticalCenterOffset: row.progress > 0 ? -6 : 0
        }
        spacing: 1

        // The movements of a concerto differ at the end of their titles.
        Line { text: row.title; font: Theme.label; color: row.titleColor; elide: Text.ElideMiddle }
        Line { text: row.subtitle }
        Line { text: row.detail; color: row.detailColor }
    }
    ProgressLine {
        anchors { left: texts.left; right: texts.right; top: texts.bottom; topMargin: Theme.s1 }
        visible: row.progress > 0
        value: row.progress
    }
    Row {
        id: tail
        anchors { right: parent.right; rightMargin: Theme.s2; verticalCenter: parent.verticalCenter }
        spacing: Theme.s1
    }
}
