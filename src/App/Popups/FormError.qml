import QtQuick
import Tavu.App

// Below the fields of a form: why it could not be sent.
PlainText {
    required property var popup

    width: parent.width
    leftPadding: 18
    text: popup.errorText
    font: Theme.caption
    color: Theme.danger
    wrapMode: Text.Wrap
    horizontalAlignment: Text.AlignLeft
    visible: text
    Accessible.role: Accessible.Notification
}
