import QtQuick
import Tavu.App

// A line of the settings: a title, a hint, and the control that changes the value at once.
Item {
    id: setting

    property alias title: name.text
    property alias hint: words.text
    default property alias control: slot.data

    implicitHeight: Math.max(52, texts.implicitHeight + 2 * Theme.s3)
    // Screen readers do not know that the title belongs to the control, so the control's name begins with it.
    Component.onCompleted: Array.from(slot.children).forEach(control => control.Accessible.name = Qt.binding(() =>
        [title, control.displayText || control.text].filter(Boolean).join(", ")))

    Column {
        id: texts
        anchors { left: parent.left; right: slot.left; rightMargin: Theme.s5; verticalCenter: parent.verticalCenter }
        spacing: 2
        opacity: enabled ? 1 : Theme.disabledOpacity           // the control sets its own

        PlainText {
            id: name
            width: parent.width
            font: Theme.strong
            color: Theme.text
            wrapMode: Text.WordWrap
            horizontalAlignment: Text.AlignLeft
        }
        PlainText {
            id: words
            width: parent.width
            font: Theme.caption
            color: Theme.textSoft
            wrapMode: Text.WordWrap
            horizontalAlignment: Text.AlignLeft
            visible: text
        }
    }
    Row { id: slot; anchors { right: parent.right; verticalCenter: parent.verticalCenter } spacing: Theme.s3 }
}
