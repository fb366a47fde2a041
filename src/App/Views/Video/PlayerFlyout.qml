import QtQuick
import QtQuick.Templates
import Tavu.App

// What opens above a button of the player, in which it stands, and above the time. Arrow keys lead through it.
Popup {
    id: flyout

    required property string name              // for the screen reader
    required property Item row                 // of the button, somewhere below the time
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
    closePolicy: Popup.CloseOnEscape | Popup.CloseOnPressOutsideParent     // the button itself closes it, too
    background: Card {}
    enter: Transition { NumberAnimation { property: "opacity"; from: 0; to: 1; duration: Theme.quick } }
    exit: null                                 // the next key is for the button again

    contentItem: FocusScope {                  // qmllint disable deferred-property-id
        implicitWidth: body.childrenRect.width
        implicitHeight: body.childrenRect.height
        focus: true
        Keys.onPressed: event => event.accepted = TwoDimensionalKeyboardNavigation.Move(body, event.key)

        Item { id: body; anchors.fill: parent }
    }
}
