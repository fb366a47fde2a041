import QtQuick
import Tavu.App

// Something to know, where it matters: in a page while it is true, or floating above all for a moment.
Rectangle {
    id: bar

    property alias text: words.text
    property bool error: false
    property bool floating: false
    property bool closable: true

    signal closed

    implicitWidth: Math.min(560, words.implicitWidth + (closable ? 100 : 64))
    implicitHeight: Math.max(52, words.implicitHeight + 2 * Theme.s4)
    radius: floating ? Theme.radiusLarge : Theme.radius
    color: error && !floating ? Qt.tint(Theme.raised, Qt.alpha(Theme.warning, 0.14)) : Theme.raised
    border { width: floating ? 1 : 0; color: Theme.hairline }

    Shadow { corner: bar.radius; visible: bar.floating }
    Icon {
        id: sign
        anchors { left: parent.left; leftMargin: Theme.s4; verticalCenter: parent.verticalCenter }
        glyph: bar.error ? "exclamation-triangle" : "info-circle"
        size: 18
        color: bar.error ? Theme.warning : Theme.textSoft
    }
    PlainText {
        id: words
        anchors { left: sign.right; leftMargin: Theme.s3; right: parent.right; rightMargin: bar.closable ? 52 : Theme.s4; verticalCenter: parent.verticalCenter }
        font: Theme.label
        color: Theme.text
        wrapMode: Text.WordWrap
        horizontalAlignment: Text.AlignLeft
    }
    IconButton {
        anchors { right: parent.right; rightMargin: Theme.s1; verticalCenter: parent.verticalCenter }
        glyph: "x-lg"
        glyphSize: 14
        text: qsTr("Close")
        visible: bar.closable
        onClicked: bar.closed()
    }
}
