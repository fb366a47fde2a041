pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// Where popups and panels appear, each above the one that opened it.
Item {
    id: stage

    required property PopupHost host
    property real menuWidth: 0
    // The height that an on-screen keyboard takes at the bottom.
    readonly property var keyboard: Qt.inputMethod
    property real covered: keyboard.visible && keyboard.keyboardRectangle.height > 0
        ? Window.height - keyboard.keyboardRectangle.y
        : 0

    Repeater {
        model: stage.host.popups

        Item {
            id: place
            required property ModalDialogBase item

            ModalPopup {
                id: view
                parent: (covers ? Overlay.overlay : stage) as Item
                dialog: place.item
                covered: stage.covered
                menuWidth: stage.menuWidth
                onHomeRequested: stage.host.homeRequested()
                onClosed: stage.host.Remove(place.item, view)
            }
        }
    }
}
