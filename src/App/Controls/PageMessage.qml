import QtQuick
import Tavu.App

// In the middle of a page that has nothing else to show: it is empty, or something failed. Says how things
// get there, or offers what helps, which has the keyboard then. Most pages never need it, so it is made when it is seen.
FocusScope {
    id: message

    property string glyph
    property string title
    property string text
    property string action                         // nothing without one
    property string otherAction                    // what else could be done

    signal actionRequested
    signal otherActionRequested

    implicitWidth: 420
    implicitHeight: parts.height

    Loader {
        id: parts
        width: parent.width
        active: message.visible
        focus: true
        // qmllint disable unqualified
        sourceComponent: Column {
            spacing: Theme.s3

            Icon { anchors.horizontalCenter: parent.horizontalCenter; glyph: message.glyph; size: 40; color: Theme.textFaint }
            PlainText {
                width: parent.width
                text: message.title
                font: Theme.title
                color: Theme.text
                wrapMode: Text.Wrap
                horizontalAlignment: Text.AlignHCenter
                Accessible.role: Accessible.Heading
            }
            PlainText {
                width: parent.width
                bottomPadding: message.action ? Theme.s3 : 0
                text: message.text
                font: Theme.body
                color: Theme.textSoft
                wrapMode: Text.Wrap
                horizontalAlignment: Text.AlignHCenter
                visible: text
            }
            ActionButton {
                anchors.horizontalCenter: parent.horizontalCenter
                text: message.action
                focus: true
                visible: text
                onClicked: message.actionRequested()
            }
            ActionButton {
                anchors.horizontalCenter: parent.horizontalCenter
                text: message.otherAction
                flat: true
                visible: text
                onClicked: message.otherActionRequested()
            }
        }
        // qmllint enable unqualified
    }
}
