import QtQuick
import QtQuick.Templates
import Tavu.App

// A text field, with an error message below.
TextField {
    id: box

    property string glyph
    property string problem
    property real corner: height / 2
    property bool isReplaced: false            // typing replaces the text that was there before
    property bool isContinued: false           // but not now: the user has only looked at something else

    // The user is done with the text. The next press begins a new one, although the box has kept the focus.
    function finish() {
        selectAll()
        isFinished = true
    }
    property bool isFinished: false
    property bool isEntered: false             // by the present press, which sets the cursor only later

    function openMenu(place: point) {
        menu.active = true
        const lines = menu.item as TextMenu
        lines.popup(place.x, place.y)
    }

    implicitWidth: 280
    implicitHeight: Theme.control
    readonly property bool isMirrored: LayoutMirroring.enabled
    readonly property int lead: glyph ? 46 : 18        // room before the text
    leftPadding: isMirrored ? 18 : lead
    rightPadding: isMirrored ? lead : 18
    horizontalAlignment: TextInput.AlignLeft
    font: Theme.body
    color: Theme.text
    verticalAlignment: TextInput.AlignVCenter
    selectionColor: Theme.accent
    selectedTextColor: Theme.accentInk
    opacity: enabled ? 1 : Theme.disabledOpacity
    Accessible.name: placeholderText
    onActiveFocusChanged: {
        if (isContinued) isFinished = true
        else if (activeFocus && isReplaced && !menu.active) selectAll()
    }
    onTextEdited: isFinished = false
    onPressed: {
        isEntered = !activeFocus || isFinished
        isFinished = false
    }
    onReleased: if (isEntered && isReplaced && (!selectedText || selectedText === text)) selectingAgain.start()
    // The end of the press clears the selection.
    Timer { id: selectingAgain; interval: 0; onTriggered: box.selectAll() }
    Keys.onMenuPressed: openMenu(Qt.point(cursorRectangle.x, height))

    background: Rectangle {
        radius: box.corner
        color: Theme.glass
        border { width: box.problem ? 2 : 0; color: Theme.danger }

        StateLayer { control: box; radius: parent.radius }

        Icon {
            anchors { left: parent.left; leftMargin: 18; verticalCenter: parent.verticalCenter }
            visible: box.glyph
            glyph: box.glyph
            size: 16
            color: Theme.textSoft
        }
        PlainText {
            anchors { top: parent.bottom; topMargin: 6; left: parent.left; leftMargin: 18 }
            text: box.problem
            font: Theme.caption
            color: Theme.danger
            visible: text
            Accessible.role: Accessible.Notification
        }
    }

    InnerText {
        anchors { fill: parent; leftMargin: box.lead; rightMargin: 18 }
        text: box.placeholderText
        font: box.font
        color: Theme.textSoft
        elide: Text.ElideRight
        verticalAlignment: Text.AlignVCenter
        horizontalAlignment: Text.AlignLeft
        visible: box.length === 0 && box.preeditText === ""
    }
    TapHandler {
        acceptedDevices: PointerDevice.Mouse | PointerDevice.TouchPad
        acceptedButtons: Qt.RightButton
        // Under Wayland, a mouse may count as a finger, which has no buttons.
        onTapped: (point, button) => { if (button === Qt.RightButton) box.openMenu(point.position) }
    }
    TapHandler { acceptedDevices: PointerDevice.TouchScreen; onLongPressed: box.openMenu(point.position) }
    Loader {
        id: menu
        active: false
        // qmllint disable unqualified
        sourceComponent: TextMenu {
            field: box
            onClosed: menu.active = false
        }
        // qmllint enable unqualified
    }
}
