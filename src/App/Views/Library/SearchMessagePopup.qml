import QtQuick
import Tavu.App

PopupFrame {
    id: frame

    required property var popup

    // After a failed search the text is selected, so that typing replaces it.
    Connections { target: frame.popup; function onChanged() { if (frame.popup.errorText) query.selectAll() } }

    isBrief: true
    heading: popup.title || qsTr("Search")
    busy: popup.isSearching
    buttons: [
        ActionButton { flat: true; text: qsTr("Cancel"); onClicked: frame.popup.Close() },
        ActionButton {
            highlighted: true
            text: qsTr("Search")
            enabled: query.text
            onClicked: frame.popup.Search(query.text)
        }
    ]

    Column {
        width: parent.width
        spacing: Theme.s3
        bottomPadding: Theme.s2

        TextBox {
            id: query
            width: parent.width
            placeholderText: frame.popup.prompt || qsTr("Search")
            focus: true
            onTextEdited: frame.popup.ForgetError()
            onAccepted: frame.popup.Search(text)
            Component.onCompleted: forceActiveFocus(Qt.PopupFocusReason)
        }
        PlainText {
            width: parent.width
            leftPadding: 18
            text: frame.popup.errorText
            font: Theme.caption
            color: Theme.danger
            wrapMode: Text.Wrap
            horizontalAlignment: Text.AlignLeft
            visible: text
            Accessible.role: Accessible.Notification
        }
    }
}
