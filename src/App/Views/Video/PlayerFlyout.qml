import QtQuick
import QtQuick.Templates
import Tavu.App

// A popup above a button of the player, which is its parent, and above the time line. Arrow keys move the focus in it.
Popup {
    id: flyout

    required property string name              // for the screen reader
    required property Item row                 // the row of the button, below the time line
    required property VideoControls controls
    default property alias content: body.data

    function toggle() {
        if (visible) close()
        else open()
    }

    Component.onCompleted: contentItem.parent.Accessible.name = Qt.binding(() => name)
    implicitWidth: contentWidth + leftPadding + rightPadding
    implicitHeight: contentHeight + topPadding + bottomPadding
    y: -height - 44 - row.y
    margins: Theme.s3
    topMargin: Theme.titleBar + Theme.s2
    padding: Theme.s3
    focus: true
    closePolicy: Popup.CloseOnEscape | Popup.CloseOnPressOutsideParent     // a press on the button closes it, too
    background: Card {}
    enter: Transition { NumberAnimation { property: "opacity"; from: 0; to: 1; duration: Theme.quick } }
    // Where no control has got the focus yet, the first one does, as with the first arrow key.
    onOpened: if (contentItem.Window.activeFocusItem === contentItem)
        TwoDimensionalKeyboardNavigation.Move(body, Qt.Key_Down)
    exit: null                                 // closes at once, so that the next key goes to the button

    contentItem: FocusScope {                  // qmllint disable deferred-property-id
        implicitWidth: body.childrenRect.width
        implicitHeight: body.childrenRect.height
        focus: true
        Keys.onPressed: event => event.accepted = TwoDimensionalKeyboardNavigation.Move(body, event.key)
        Keys.onSpacePressed: event => { if (!event.isAutoRepeat) flyout.controls.TogglePlayPause() }

        // Space plays and pauses, as on the rest of the page, unless the user has moved the focus to a control that it
        // presses. A click moves the focus as well, but is no such choice.
        Shortcut {
            sequence: "Space"
            autoRepeat: false
            enabled: flyout.visible && !Theme.keyboardInUse
            onActivated: flyout.controls.TogglePlayPause()
        }

        Item { id: body; anchors.fill: parent }
    }
}
