import QtQuick
import Tavu.App

// A message in the middle of a page that has nothing else to show, since it is empty or something failed. It says how
// to fill the page, or has a button that helps, which gets the focus. Most pages never need it, so its parts are made
// when it becomes visible.
FocusScope {
    id: message

    property string glyph
    property string title
    property string text
    property string action                         // text of the button; empty for none
    property string otherAction                    // text of a second button; empty for none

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

            Icon {
                anchors.horizontalCenter: parent.horizontalCenter
                glyph: message.glyph
                size: 40
                color: Theme.textFaint
            }
            PlainText {
                width: parent.width
                text: message.title
                font: Theme.title
                color: Theme.text
                wrapMode: Text.Wrap
                maximumLineCount: 4
                elide: Text.ElideRight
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
