pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates as T
import Tavu.App

// Where popups and panels appear, each above the one that opened it.
Item {
    id: stage

    required property PopupHost host

    Repeater {
        model: stage.host.popups

        Item {
            id: place
            required property ModalDialogBase item

            ModalPopup {
                parent: (covers ? T.Overlay.overlay : stage) as Item
                dialog: place.item
                onHomeRequested: stage.host.homeRequested()
                onClosed: stage.host.Remove(place.item)
            }
        }
    }
}
