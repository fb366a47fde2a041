pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Chooses the friends to whom a film is recommended.
PopupFrame {
    id: frame

    required property var popup

    // Left and Right switch between list and button, so that a gamepad does not have to move through all friends.
    function changeSides() {
        if (send.activeFocus || !send.enabled) people.forceActiveFocus(Qt.TabFocusReason)
        else send.forceActiveFocus(Qt.TabFocusReason)
    }
    Keys.onLeftPressed: changeSides()
    Keys.onRightPressed: changeSides()

    implicitWidth: 400
    margin: Theme.s4
    heading: qsTr("Recommend to friends")
    busy: popup.isSending
    buttons: ActionButton {
        id: send
        highlighted: true
        text: qsTr("Recommend")
        enabled: frame.popup.selected.count > 0 && !frame.popup.isSending
        onClicked: frame.popup.Send()
    }

    TileView {
        id: people
        width: parent.width
        focus: true
        activeFocusOnTab: true
        enabled: !frame.popup.isSending
        columns: 1
        tileWidth: width
        model: frame.popup.friends
        selectedItems: frame.popup.selected
        onItemClicked: item => frame.popup.selected.Select(item)       // the first; further clicks toggle
        Component.onCompleted: forceActiveFocus(Qt.PopupFocusReason)

        delegate: ItemRow {
            id: row
            required property FriendItemDataSource item

            round: true
            glyph: "person"
            picture: item.image
            title: item.username
            subtitle: item.email
            Accessible.role: Accessible.CheckBox
            Accessible.checked: isSelected
            Accessible.description: ""                 // the check box already tells whether the friend is selected

            Icon {
                anchors.verticalCenter: parent.verticalCenter
                glyph: "check-lg"
                size: 16
                color: Theme.accent
                visible: row.isSelected
            }
        }
    }
}
