import QtQuick
import QtQuick.Controls.Basic
import Tavu.App

// The one window of the application. Its title bar is ours, so the desktop draws no frame around it.
ApplicationWindow {
    id: window

    property SectionItems items: null      // what is open; nothing while no server is known

    width: 1440
    height: 900
    minimumWidth: 360
    minimumHeight: 480
    visible: true
    title: "Tavu"
    color: Theme.ink
    flags: Qt.Window | Qt.FramelessWindowHint
    font: Theme.body

    palette {
        window: Theme.ink
        windowText: Theme.text
        base: Theme.raised
        text: Theme.text
        toolTipBase: Theme.raised
        toolTipText: Theme.text
    }

    function toggleFullScreen() {
        visibility = visibility === Window.FullScreen ? Window.AutomaticVisibility : Window.FullScreen
    }

    Binding { target: Theme; property: "windowWidth"; value: window.width }
    Shortcut { sequence: "F11"; onActivated: window.toggleFullScreen() }
    Shortcut { sequence: "Ctrl+Q"; onActivated: window.close() }

    Backdrop { anchors.fill: parent; source: Theme.background(3) }
    TitleBar {
        width: parent.width
        name: window.title
        hasMenu: false
        hasFeedback: false
        onFullScreenRequested: window.toggleFullScreen()
    }
    Logo { anchors.centerIn: parent; height: 88; visible: !window.items }
    SectionPage {
        anchors { fill: parent; topMargin: Theme.titleBar }
        items: window.items
        visible: items
        focus: true
    }

    WindowEdges { anchors.fill: parent; visible: window.visibility === Window.Windowed }
}
