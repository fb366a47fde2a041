import QtQuick
import QtQuick.Templates
import Tavu.App

// The menu for a right click on the title bar, as the window frames of the desktop have it.
ActionMenu {
    id: menu

    property bool isMaximized: false
    property bool isFullScreen: false

    signal endRequested

    z: 3                                       // the title bar is there over every popup and dialog

    Action {
        text: menu.isMaximized ? qsTr("Restore") : qsTr("Maximize")
        enabled: !menu.isFullScreen
        onTriggered: WindowState.ToggleMaximized()
    }
    Action { text: qsTr("Minimize"); onTriggered: WindowState.Minimize() }
    Action {
        text: menu.isFullScreen ? qsTr("Exit full screen") : qsTr("Full screen")
        onTriggered: WindowState.ToggleFullScreenMode()
    }
    Action { text: qsTr("Close"); onTriggered: menu.endRequested() }
}
