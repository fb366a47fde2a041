import QtQuick
import Tavu.App

// Shows a message that needs no answer: in a page as long as it is true, or as a toast floating above everything.
// Visible as long as the message has a text.
Rectangle {
    id: bar

    property ModelessMessageDataSource message
    property bool floating: false
    property bool closable: true
    readonly property bool isError: message?.isError ?? false

    implicitWidth: Math.min(560, words.implicitWidth + (closable ? 100 : 64))
    implicitHeight: Math.max(52, words.implicitHeight + 2 * Theme.s4)
    radius: floating ? Theme.radiusLarge : Theme.radius
    color: isError && !floating ? Qt.tint(Theme.raised, Qt.alpha(Theme.warning, 0.14)) : Theme.raised
    border { width: floating ? 1 : 0; color: Theme.hairline }
    visible: words.text
    Accessible.role: Accessible.Notification
    Accessible.name: words.text

    Shadow { corner: bar.radius; visible: bar.floating }
    // Takes the presses, which would otherwise reach what lies below. A click puts the message away.
    MouseArea {
        anchors.fill: parent
        enabled: bar.floating
        acceptedButtons: Qt.LeftButton | Qt.RightButton | Qt.MiddleButton
        hoverEnabled: true
        onClicked: if (bar.closable) bar.message.Close()
    }
    Icon {
        id: sign
        anchors { left: parent.left; leftMargin: Theme.s4; verticalCenter: parent.verticalCenter }
        glyph: bar.isError ? "exclamation-triangle" : "info-circle"
        size: 18
        color: bar.isError ? Theme.warning : Theme.textSoft
    }
    InnerText {
        id: words
        anchors {
            left: sign.right
            leftMargin: Theme.s3
            right: parent.right
            rightMargin: bar.closable ? 52 : Theme.s4
            verticalCenter: parent.verticalCenter
        }
        text: bar.message?.message ?? ""
        font: Theme.label
        color: Theme.text
        wrapMode: Text.Wrap
        horizontalAlignment: Text.AlignLeft
    }
    IconButton {
        anchors { right: parent.right; rightMargin: Theme.s1; verticalCenter: parent.verticalCenter }
        glyph: "x-lg"
        glyphSize: 14
        text: qsTr("Close")
        visible: bar.closable
        focusPolicy: Qt.TabFocus               // a click leaves the focus where it is, maybe in a dialog
        onClicked: bar.message.Close()
    }
}
