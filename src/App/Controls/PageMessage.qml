import QtQuick
import Tavu.App

// In the middle of a page that has nothing else to show: it is empty, or something failed. Says how things
// get there, or offers what helps, which has the keyboard then.
FocusScope {
    id: message

    property alias glyph: sign.glyph
    property alias title: headline.text
    property alias text: explanation.text
    property alias action: button.text             // nothing without one

    signal actionRequested

    implicitWidth: 420
    implicitHeight: column.height

    Column {
        id: column
        width: parent.width
        spacing: Theme.s3

        Icon { id: sign; anchors.horizontalCenter: parent.horizontalCenter; size: 40; color: Theme.textFaint }
        PlainText {
            id: headline
            width: parent.width
            font: Theme.title
            color: Theme.text
            wrapMode: Text.Wrap
            horizontalAlignment: Text.AlignHCenter
            Accessible.role: Accessible.Heading
        }
        PlainText {
            id: explanation
            width: parent.width
            bottomPadding: button.visible ? Theme.s3 : 0
            font: Theme.body
            color: Theme.textSoft
            wrapMode: Text.Wrap
            horizontalAlignment: Text.AlignHCenter
            visible: text
        }
        ActionButton {
            id: button
            anchors.horizontalCenter: parent.horizontalCenter
            focus: true
            visible: text
            onClicked: message.actionRequested()
        }
    }
}
