import QtQuick
import QtQuick.Templates
import Tavu.App

// A line of a menu or a list: symbol, text, and a tick when it is the chosen one.
AbstractButton {
    id: row

    property string glyph
    property bool chosen: false
    property bool highlighted: false
    property int mostLines: 1                  // for a text that is longer than the row

    implicitWidth: Math.max(208, words.implicitWidth + (glyph ? 96 : 64))
    implicitHeight: Math.max(Theme.control, words.implicitHeight + 2 * Theme.s2)
    opacity: enabled ? 1 : Theme.disabledOpacity
    Accessible.name: text

    background: Rectangle {
        radius: Theme.radius
        color: row.highlighted ? Theme.glass : "transparent"

        // The ring stays inside: rows touch each other.
        StateLayer { control: row; gap: -3; focused: row.activeFocus || row.highlighted }
    }

    Icon {
        id: sign
        anchors { left: parent.left; leftMargin: Theme.s3; verticalCenter: parent.verticalCenter }
        visible: row.glyph
        glyph: row.glyph
        size: 18
        color: row.chosen ? Theme.accent : Theme.textSoft
    }
    InnerText {
        id: words
        anchors {
            left: row.glyph ? sign.right : parent.left
            leftMargin: Theme.s3
            right: tick.left
            rightMargin: Theme.s2
            verticalCenter: parent.verticalCenter
        }
        text: row.text
        font: Theme.label
        color: Theme.text
        elide: Text.ElideRight
        wrapMode: row.mostLines > 1 ? Text.Wrap : Text.NoWrap
        maximumLineCount: row.mostLines
        horizontalAlignment: Text.AlignLeft
    }
    Icon {
        id: tick
        anchors { right: parent.right; rightMargin: Theme.s3; verticalCenter: parent.verticalCenter }
        glyph: "check-lg"
        size: 16
        color: Theme.accent
        visible: row.chosen
    }
}
