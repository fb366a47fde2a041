import QtQuick
import QtQuick.Templates
import Tavu.App

// The title bar: menu, "Back" and name at its start, the window's own buttons at its end. Dragging it moves the window.
// In full screen it slides in when the pointer is at the upper edge, or for the keyboard.
Item {
    id: bar

    property string name: Qt.application.name
    property bool hasMenu: true
    property bool canGoBack: false
    property bool hasFeedback: true
    property bool isPageBlocked: false         // by a dialog
    property bool staysVisible: true           // otherwise it is only visible below a moving pointer
    readonly property bool isFullScreen: Window.visibility === Window.FullScreen
    readonly property bool isMaximized: Window.visibility === Window.Maximized
    // The pointer has moved on the bar, in full screen at the upper edge, and is still on it.
    property bool isWanted: false
    onStaysVisibleChanged: if (!staysVisible) isWanted = false     // a film hides the bar when the pointer rests on it

    signal menuToggled
    signal backRequested
    signal feedbackRequested

    implicitHeight: 40
    opacity: staysVisible || isFullScreen || isWanted ? 1 : 0
    visible: opacity > 0

    Behavior on opacity { NumberAnimation { duration: Theme.calm } }

    component StripButton: ActionButton {
        display: AbstractButton.IconOnly
        flat: true
        implicitWidth: 44
        implicitHeight: 40
        glyphSize: 16
        foreground: Window.active ? Theme.textSoft : Theme.textFaint
        ringGap: -3
        focusPolicy: Qt.TabFocus               // a click does not move the keyboard focus
        onPressedChanged: if (pressed) WindowState.CloseMenus()
    }

    HoverHandler {
        id: pointer
        property point last                    // the handler also reports a resting pointer when the bar moves below it
        onPointChanged: {
            if (point.position === last) return
            last = point.position
            if (!bar.isFullScreen || last.y < 2) bar.isWanted = true
        }
        onHoveredChanged: if (!hovered) bar.isWanted = false
    }
    TapHandler {
        acceptedDevices: PointerDevice.TouchScreen
        enabled: bar.isFullScreen
        onTapped: point => {
            bar.isWanted = point.position.y < Theme.s3
            if (bar.isWanted) strip.forceActiveFocus(Qt.OtherFocusReason)      // until the user presses something else
        }
    }
    TapHandler {
        acceptedDevices: PointerDevice.Mouse | PointerDevice.TouchPad
        acceptedButtons: Qt.RightButton
        onTapped: (point, button) => {
            if (button !== Qt.RightButton)
                return                         // under Wayland, a mouse may count as a finger, which has no buttons
            menu.active = true
            const lines = menu.item as WindowMenu
            lines.popup(point.position.x, point.position.y)
        }
    }
    Loader {
        id: menu
        active: false
        // qmllint disable unqualified
        sourceComponent: WindowMenu {
            isMaximized: bar.isMaximized
            isFullScreen: bar.isFullScreen
            onEndRequested: bar.Window.window.close()
            onClosed: menu.active = false
        }
        // qmllint enable unqualified
    }
    // Begins one move for each press: a DragHandler would begin another one when the desktop releases the pointer.
    MouseArea {
        property point start
        property double lastClick
        // False when the first click was on "Back", which disappears on the first page.
        property bool isSecond

        anchors.fill: parent
        enabled: !bar.isFullScreen || strip.y === 0    // keeps presses for the bar from the page below
        onPressed: mouse => {
            WindowState.CloseMenus()
            const now = Date.now()
            isSecond = now - lastClick < Qt.styleHints.mouseDoubleClickInterval
            lastClick = now
            start = Qt.point(mouse.x, mouse.y)
        }
        onPositionChanged: mouse => {
            const way = Math.max(Math.abs(mouse.x - start.x), Math.abs(mouse.y - start.y))
            if (bar.isFullScreen || way < Qt.styleHints.startDragDistance)
                return
            bar.Window.window.startSystemMove()
            visible = false                        // ends the press: under Wayland, the desktop keeps the release
            visible = true
        }
        onDoubleClicked: if (isSecond && !bar.isFullScreen) WindowState.ToggleMaximized()
    }

    FocusScope {
        id: strip
        width: parent.width
        height: parent.height
        y: !bar.isFullScreen || bar.isWanted || activeFocus && Theme.keyboardInUse ? 0 : -height
        onActiveFocusChanged: if (!activeFocus && !pointer.hovered) bar.isWanted = false

        Behavior on y {
            enabled: bar.isFullScreen
            NumberAnimation { duration: Theme.quick; easing.type: Theme.arrive }
        }

        Rectangle { anchors.fill: parent; color: Theme.surface; visible: bar.isFullScreen }
        Row {
            anchors { left: parent.left; leftMargin: Theme.s4; verticalCenter: parent.verticalCenter }

            StripButton {
                glyph: "list"
                glyphSize: 20
                text: qsTr("Menu")
                visible: bar.hasMenu
                enabled: !bar.isPageBlocked
                onClicked: bar.menuToggled()
            }
            StripButton {
                glyph: "arrow-left"
                glyphSize: 18
                text: qsTr("Back")
                visible: bar.canGoBack
                enabled: !bar.isPageBlocked
                onClicked: bar.backRequested()
                onDoubleClicked: {}            // counts as one click, or it would lead back by two pages
            }
            PlainText {
                height: strip.height
                leftPadding: Theme.s2
                text: bar.name
                font: Theme.label
                // The bar has the height of its buttons, so large text has to fit in.
                fontSizeMode: Theme.textScale > 1 ? Text.VerticalFit : Text.FixedSize
                verticalAlignment: Text.AlignVCenter
                color: Window.active ? Theme.textSoft : Theme.textFaint
                visible: !Theme.narrow
            }
        }
        Row {
            anchors { right: parent.right; rightMargin: Theme.s1; verticalCenter: parent.verticalCenter }

            StripButton {
                glyph: "chat-square-heart"
                text: qsTr("Send feedback")
                visible: bar.hasFeedback && !Theme.narrow
                onClicked: bar.feedbackRequested()
            }
            StripButton {
                glyph: bar.isFullScreen ? "fullscreen-exit" : "fullscreen"
                glyphSize: 14
                text: bar.isFullScreen ? qsTr("Exit full screen") : qsTr("Full screen")
                visible: bar.isFullScreen || !Theme.narrow
                focus: true
                onClicked: WindowState.ToggleFullScreenMode()
            }
            StripButton { glyph: "dash-lg"; glyphSize: 14; text: qsTr("Minimize"); onClicked: WindowState.Minimize() }
            StripButton {
                glyph: bar.isMaximized ? "files" : "square"
                glyphSize: bar.isMaximized ? 14 : 12
                text: bar.isMaximized ? qsTr("Restore") : qsTr("Maximize")
                visible: !bar.isFullScreen
                onClicked: WindowState.ToggleMaximized()
            }
            StripButton { glyph: "x-lg"; glyphSize: 14; text: qsTr("Close"); onClicked: bar.Window.window.close() }
        }
    }
}
