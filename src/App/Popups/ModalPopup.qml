pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// Shows one popup or panel over the pages: at its button, in the middle, or along the end edge of the window. In a
// narrow window it takes the place of the page, unless it is brief. It keeps the focus until it closes.
//
// Not "modal", since people go on using the page beside some panels. Otherwise the dimmed area takes the presses.
Popup {
    id: popup

    required property ModalDialogBase dialog
    required property real covered         // height that an on-screen keyboard takes at the bottom
    required property real menuWidth       // width of the menu beside the page
    readonly property FlyoutContainer panel: dialog as FlyoutContainer
    readonly property bool keepFocus: panel?.keepFocus ?? false
    readonly property bool covers: dialog.sizingMode === ModalDialogBase.ForceFullscreen
    property bool isBrief: false           // see PopupFrame
    readonly property bool isPage: covers || Theme.narrow && !isBrief
    readonly property bool isMirrored: parent.LayoutMirroring.enabled
    property bool isAtButton: dialog.isAtButton
    property real arrival: 1               // progress of the opening animation, from 0 to 1
    property Item focusBefore

    signal homeRequested

    readonly property rect place: {
        const room = Qt.size(parent.width, parent.height - covered)
        if (isPage)
            return Qt.rect(0, 0, room.width, room.height)
        const margin = panel ? Theme.s3 : Theme.narrow ? Theme.s4 : Theme.s2
        const width = Math.min(implicitWidth, room.width - 2 * margin)
        if (panel)
            return Qt.rect(isMirrored ? margin : room.width - width - margin, 0, width, room.height - margin)
        const isAbove = isAtButton && dialog.verticalPosition === ModalDialogBase.AboveButton
        const last = room.height - margin
        const button = findButton()
        // When there is little room above the button, the popup covers the button.
        const bottom = isAbove ? Math.min(last, Math.max(button.y, 320)) : last
        // With much room below its button, the popup stays there while its content grows.
        const below = last - button.y
        const most = isAtButton && !isAbove && below >= 480 ? below : bottom
        const height = Math.min(implicitHeight, most, bottom - margin)
        const wanted = isAtButton ? placeAtButton(width, height)
            : Qt.point((room.width - width) / 2, (room.height - height) / 2)
        const inside = (value, last) => Math.round(Math.max(margin, Math.min(value, last - margin)))
        return Qt.rect(inside(wanted.x, room.width - width), inside(wanted.y, room.height - height), width, height)
    }
    // Rounded, since a button may be as wide as its text, and a popup that is not on whole pixels looks blurred.
    function findButton(): point {
        const button = parent.mapFromItem(null, dialog.buttonOriginPoint)
        return Qt.point(Math.round(button.x), Math.round(button.y))
    }
    function placeAtButton(width: real, height: real): point {
        const button = findButton()
        // Where the popup would cover the menu, it begins at the button instead.
        const hasRoom = (isMirrored ? parent.width - button.x : button.x) - menuWidth >= width
        const before = dialog.horizontalPosition === ModalDialogBase.CenterOfButton ? 0.5
            : hasRoom !== isMirrored ? 1
            : 0
        const above = dialog.verticalPosition === ModalDialogBase.AboveButton ? 1 : 0
        return Qt.point(button.x - width * before, button.y - height * above)
    }

    // The button has moved then, so the popup goes to the middle.
    Connections { target: Theme; function onNarrowChanged(): void { popup.isAtButton = false } }

    implicitWidth: contentWidth + leftPadding + rightPadding
    implicitHeight: contentHeight + topPadding + bottomPadding
    x: place.x
    y: place.y
    width: place.width
    height: place.height
    padding: 0
    z: covers ? 1 : 0                      // also above popups that open later
    dim: true
    focus: !keepFocus
    closePolicy: Popup.NoAutoClose         // `dialog.OnBackPress` decides
    background: null
    visible: dialog.isOpen

    Overlay.modeless: Item {
        Behavior on opacity { NumberAnimation { duration: Theme.quick } }

        // A panel leaves the title bar undimmed. A popup in place of the page needs no dimming: nothing is visible
        // below it.
        Rectangle {
            anchors { fill: parent; topMargin: popup.panel ? outside.y : 0 }
            color: Qt.rgba(0.02, 0.025, 0.035, 0.62)
            visible: !popup.isPage && !popup.isAtButton && !popup.keepFocus
        }
        // While people go on using the page (`keepFocus`), a press reaches the page, too.
        MouseArea {
            id: outside
            anchors { fill: parent; topMargin: parent.height - popup.parent.height }
            enabled: popup.dialog.isOpen
            acceptedButtons: Qt.AllButtons
            hoverEnabled: !popup.keepFocus
            onPressed: mouse => {
                const focused = popup.parent.Window.activeFocusItem
                const isBack = mouse.button === Qt.BackButton
                const isAtKeyboard = popup.keepFocus && focused?.contains(mapToItem(focused, mouse.x, mouse.y))
                if (isBack || popup.dialog.isLightDismissEnabled && !isAtKeyboard)
                    popup.dialog.OnBackPress()
                mouse.accepted = isBack || !popup.keepFocus
            }
            onWheel: wheel => wheel.accepted = !popup.keepFocus
        }
    }

    // A shortcut, since the focus may be anywhere on the page.
    Shortcut {
        sequence: "Escape"
        enabled: popup.dialog.isOpen && popup.keepFocus
        onActivated: popup.dialog.OnBackPress()
    }

    enter: Transition {
        NumberAnimation {
            property: "arrival"
            from: 0
            to: 1
            duration: popup.panel ? Theme.calm : Theme.quick
            easing.type: Theme.arrive
        }
    }
    // A popup disappears at once, so that the next press reaches the page.
    exit: Transition {
        NumberAnimation {
            property: "arrival"
            to: 0
            duration: popup.panel ? Theme.calm : 0
            easing.type: Theme.travel
        }
    }

    // Takes the focus back from a page that loads meanwhile, which gets it when the popup closes, and from everything
    // else outside, such as the title bar.
    readonly property Item focused: parent?.Window.activeFocusItem ?? null
    onFocusedChanged: {
        const part = findFocusedPart()
        if (!dialog.isOpen || !focus || !focused || part === Overlay.overlay)
            return
        if (part) focusBefore = focused
        Qt.callLater(takeKeyboard)
    }
    function findFocusedPart(): Item {
        let part = focused
        while (part && part !== Overlay.overlay && !(part instanceof PageHost))
            part = part.parent
        return part
    }
    // Another popup may have opened above this one by now.
    function takeKeyboard() {
        if (findFocusedPart() !== Overlay.overlay) contentItem.forceActiveFocus(Qt.PopupFocusReason)
    }

    // The focused item may become hidden, like a button that has done its work. Then the next control near it gets the
    // focus.
    readonly property bool isFocusHidden: dialog.isOpen && focused !== null && !focused.visible
    Timer {
        interval: 0
        running: popup.isFocusHidden
        onTriggered: {
            let around = popup.focused
            while (around && !around.visible)
                around = around.parent
            const next = around?.nextItemInFocusChain() ?? null
            if (popup.holds(around) && popup.holds(next)) next.forceActiveFocus(Qt.OtherFocusReason)
        }
    }
    function holds(part: Item): bool {
        while (part && part !== contentItem)
            part = part.parent
        return part !== null
    }

    onIsPageChanged: if (isPage) panel?.TakeFocus()            // the popup may cover the search box now
    onFocusChanged: if (focus && visible && dialog.isOpen) forceActiveFocus(Qt.PopupFocusReason)
    onAboutToShow: {
        focusBefore = parent.Window.activeFocusItem
        if (focus) InputMode.ShowFocusForRemoteControl()
    }
    // Most popups say which of their controls gets the focus. In the others, it is the one that the first arrow key would
    // lead to.
    onOpened: if (Theme.keyboardInUse && focused === view) TwoDimensionalKeyboardNavigation.Move(view, Qt.Key_Down)
    onAboutToHide: {
        if (focus) InputMode.ReturnFocus(focusBefore)
        else (focused as TextBox)?.finish()              // what is typed next replaces the text
    }

    // Screen readers call the popup by its heading.
    Component.onCompleted: contentItem.parent.Accessible.name = Qt.binding(() => view.item?.heading ?? "")

    contentItem: FocusScope {          // qmllint disable deferred-property-id
        implicitWidth: view.implicitWidth
        implicitHeight: view.implicitHeight
        focus: true
        opacity: popup.panel ? 1 : popup.arrival
        scale: popup.panel ? 1 : 0.97 + 0.03 * popup.arrival
        transform: Translate {
            x: popup.panel ? (1 - popup.arrival) * (popup.width + Theme.s3) * (popup.isMirrored ? -1 : 1) : 0
        }

        Keys.onPressed: event => {
            const isPlain = !(event.modifiers & (Qt.AltModifier | Qt.ControlModifier | Qt.ShiftModifier))
            const isHome = isPlain && (event.key === Qt.Key_HomePage || event.key === Qt.Key_F12)
            const isBack = isPlain &&
                (event.key === Qt.Key_Escape || event.key === Qt.Key_Back || event.key === Qt.Key_Backspace)
                         || event.key === Qt.Key_Left && event.modifiers === Qt.AltModifier
            if (isHome && popup.dialog.canBeDismissed) {
                popup.dialog.Close()
                popup.homeRequested()
            }
            const isLast = isBack && !popup.dialog.OnBackPress() && popup.covers
            if (isLast && event.key === Qt.Key_Escape && !event.isAutoRepeat) WindowState.LeaveFullScreenWithEscape()
            event.accepted = isHome || isBack || isPlain && TwoDimensionalKeyboardNavigation.Move(view, event.key)
        }

        // Takes the presses and wheel events that no control of the popup uses: they must neither count as a press
        // outside nor scroll the page.
        MouseArea { anchors.fill: parent; acceptedButtons: Qt.AllButtons; onWheel: wheel => wheel.accepted = true }
        Loader {
            id: view
            anchors.fill: parent
            focus: true
            onLoaded: popup.isBrief = (item as PopupFrame)?.isBrief ?? false
            onStatusChanged: if (status === Loader.Error) popup.dialog.Close()         // it has no view
            Component.onCompleted: setSource(popup.dialog.view, { popup: popup.dialog })
        }
        MouseArea { anchors.fill: parent; acceptedButtons: Qt.BackButton; onPressed: popup.dialog.OnBackPress() }
    }
}
