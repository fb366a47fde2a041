pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Templates as T
import Tavu.App

// Holds one popup: at the button that opened it, in the middle, or over everything. It takes the focus and gives it back.
Popup {
    id: popup

    property ModalDialogBase dialog
    readonly property bool covers: dialog.sizingMode === ModalDialogBase.ForceFullscreen
    readonly property point origin: parent.mapFromItem(null, dialog.buttonOriginPoint)
    property Item focusBefore

    signal homeRequested

    function between(low: real, value: real, high: real): real { return Math.min(Math.max(low, value), high) }

    x: covers ? 0 : dialog.isAtButton ? between(0, origin.x - width * (dialog.horizontalPosition === ModalDialogBase.LeftOfButton ? 1 : 0.5), parent.width - width)
                                      : Math.round((parent.width - width) / 2)
    y: covers ? 0 : dialog.isAtButton ? between(0, origin.y - (dialog.verticalPosition === ModalDialogBase.AboveButton ? height : 0), parent.height - height)
                                      : Math.round((parent.height - height) / 2)
    width: covers ? parent.width : Math.min(implicitWidth, parent.width)
    height: covers ? parent.height : Math.min(implicitHeight, parent.height)
    padding: 0
    z: covers ? 1 : 0                      // also above those that open later
    modal: true
    dim: !dialog.isAtButton
    focus: true
    closePolicy: Popup.NoAutoClose         // the dialog decides
    background: null
    visible: true

    // The window hides its pages under one that covers them.
    T.Overlay.modal: Rectangle {
        color: popup.covers ? "transparent" : Qt.rgba(0.02, 0.025, 0.035, 0.62)
        TapHandler { acceptedButtons: Qt.LeftButton | Qt.BackButton; onTapped: popup.dialog.OnBackPress() }
    }
    T.Overlay.modeless: Item { TapHandler { acceptedButtons: Qt.LeftButton | Qt.BackButton; onTapped: popup.dialog.OnBackPress() } }

    enter: Transition {
        NumberAnimation { property: "opacity"; from: 0; to: 1; duration: Theme.quick }
        NumberAnimation { property: "scale"; from: 0.97; to: 1; duration: Theme.quick; easing.type: Theme.arrive }
    }

    // What is loaded below meanwhile may want the keyboard, and gets it when this is closed.
    readonly property Item focused: parent?.Window.activeFocusItem ?? null
    onFocusedChanged: if (visible && focused && !isAbovePages(focused)) {
        focusBefore = focused
        Qt.callLater(contentItem.forceActiveFocus, Qt.PopupFocusReason)
    }
    function isAbovePages(item: Item): bool {
        while (item && item !== T.Overlay.overlay)
            item = item.parent
        return item !== null
    }

    onAboutToShow: focusBefore = parent.Window.activeFocusItem
    Component.onDestruction: if (focusBefore) focusBefore.forceActiveFocus(Qt.PopupFocusReason)

    contentItem: FocusScope {          // qmllint disable deferred-property-id
        implicitWidth: view.implicitWidth
        implicitHeight: view.implicitHeight
        focus: true

        Keys.onPressed: event => {
            const isPlain = !(event.modifiers & (Qt.AltModifier | Qt.ControlModifier | Qt.ShiftModifier))
            const isHome = isPlain && (event.key === Qt.Key_Home || event.key === Qt.Key_F12)
            const isBack = isPlain && (event.key === Qt.Key_Escape || event.key === Qt.Key_Back || event.key === Qt.Key_Backspace)
                         || event.key === Qt.Key_Left && event.modifiers === Qt.AltModifier
            if (isHome && popup.dialog.canBeDismissed) {
                popup.dialog.Close()
                popup.homeRequested()
            }
            if (isBack) popup.dialog.OnBackPress()
            event.accepted = isHome || isBack || isPlain && TwoDimensionalKeyboardNavigation.Move(view, event.key)
        }

        Loader {
            id: view
            anchors.fill: parent
            focus: true
            Component.onCompleted: setSource(popup.dialog.view, { popup: popup.dialog })
        }
    }
}
