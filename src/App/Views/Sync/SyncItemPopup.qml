import QtQuick
import Tavu.App

// The form for the limit and the quality of a sync item. The choices depend on the kind of media.
PopupFrame {
    id: frame

    required property var popup
    readonly property SyncItemPopupDataSource item: popup.dataSource

    component Line: Setting { width: parent ? parent.width : 0 }

    implicitWidth: 480
    isBrief: true
    heading: item.isEdit ? qsTr("Edit sync item") : qsTr("New sync item")
    busy: popup.progressBar.isBusy
    buttons: [
        ActionButton {
            flat: true
            text: qsTr("Delete")
            foreground: Theme.danger
            visible: frame.popup.canDelete
            enabled: !frame.popup.isWorking
            onClicked: frame.popup.Delete()
        },
        ActionButton {
            id: save
            highlighted: true
            text: qsTr("Save")
            enabled: !frame.popup.isWorking
            onClicked: frame.popup.Save()
            Component.onCompleted: forceActiveFocus(Qt.PopupFocusReason)
        }
    ]

    TextBox {
        width: parent.width
        text: frame.item.title
        placeholderText: qsTr("Title")
        visible: frame.item.isTitleEditable
        onTextEdited: frame.item.title = text
        onAccepted: frame.popup.Save()
    }
    PlainText {
        width: parent.width
        text: frame.item.title
        font: Theme.body
        color: Theme.textSoft
        wrapMode: Text.Wrap
        horizontalAlignment: Text.AlignLeft
        visible: !frame.item.isTitleEditable
    }
    Item { width: 1; height: Theme.s2 }
    Line {
        title: qsTr("Only unwatched")
        visible: frame.item.isUnwatchedVisible

        Toggle { checked: frame.item.unwatched; onToggled: frame.item.unwatched = checked }
    }
    Line {
        title: qsTr("Limit")
        visible: frame.item.isLimitVisible

        Toggle { checked: frame.item.isLimitingEnabled; onToggled: frame.item.isLimitingEnabled = checked }
    }
    Line {
        title: qsTr("Limit to")
        visible: frame.item.isLimitVisible
        enabled: frame.item.isLimitingEnabled

        Select {
            implicitWidth: 96
            model: Array.from({ length: frame.item.mostItems }, (_, index) => index + 1)
            currentIndex: frame.item.limitCount <= frame.item.mostItems ? frame.item.limitCount - 1 : -1
            onActivated: index => frame.item.limitCount = index + 1
        }
        Select {
            implicitWidth: 136
            visible: frame.item.limitTypes.length > 1
            model: frame.item.limitTypes
            currentIndex: frame.item.limitType
            onActivated: index => frame.item.limitType = index
        }
        PlainText {
            anchors.verticalCenter: parent.verticalCenter
            text: frame.item.limitUnit
            font: Theme.caption
            color: Theme.textSoft
            opacity: enabled ? 1 : Theme.disabledOpacity
            visible: frame.item.limitTypes.length === 1
        }
    }
    Line {
        title: qsTr("Quality")
        visible: frame.item.qualities.length > 0

        Select {
            model: frame.item.qualities
            currentIndex: frame.item.quality
            onActivated: index => frame.item.quality = index
        }
    }
}
