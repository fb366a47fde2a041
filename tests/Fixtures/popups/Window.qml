import QtQuick
import QtQuick.Controls.Basic
import Tavu.App

ApplicationWindow {
    id: window

    required property PopupHost host
    required property Dialogs dialogs
    property int shortcuts
    property bool isMirrored: false

    width: 900
    height: 600
    visible: true
    color: Theme.ink
    font: Theme.body

    LayoutMirroring.enabled: isMirrored
    LayoutMirroring.childrenInherit: true

    component Counter: ActionButton { property int clicks; onClicked: ++clicks }

    Binding { target: Theme; property: "windowWidth"; value: window.width }
    Shortcut { sequence: "F11"; onActivated: ++window.shortcuts }
    PageHost {
        anchors.fill: parent
        frame: null

        Counter { objectName: "page"; x: 40; y: 80; text: "Page"; focus: true }
        Counter { objectName: "menu"; x: 40; y: 160; text: "Menu" }
    }
    Counter { objectName: "title"; text: "Title"; height: Theme.titleBar }
    PopupLayer { objectName: "popups"; anchors { fill: parent; topMargin: Theme.titleBar } host: window.host }
    DialogLayer { anchors { fill: parent; topMargin: Theme.titleBar } dialogs: window.dialogs }
}
