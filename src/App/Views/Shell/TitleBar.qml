import QtQuick
import QtQuick.Controls.Basic
import Tavu.App

// The strip that moves the window: menu, way back and name at its start, the window's own buttons at
// its end.
Item {
    id: bar

    property string name: Qt.application.name
    property bool hasMenu: true
    property bool canGoBack: false
    property bool hasFeedback: true

    signal menuToggled
    signal backRequested
    signal feedbackRequested
    signal fullScreenRequested

    implicitHeight: Theme.titleBar

    component StripButton: ActionButton {
        display: AbstractButton.IconOnly
        flat: true
        implicitWidth: 44
        implicitHeight: Theme.titleBar
        glyphSize: 16
        foreground: Window.active ? Theme.textSoft : Theme.textFaint
        ringGap: -3
    }

    DragHandler { target: null; onActiveChanged: if (active) bar.Window.window.startSystemMove() }

    Row {
        anchors { left: parent.left; leftMargin: Theme.s4; verticalCenter: parent.verticalCenter }

        StripButton { glyph: "list"; glyphSize: 20; text: qsTr("Menu"); visible: bar.hasMenu; onClicked: bar.menuToggled() }
        StripButton { glyph: "arrow-left"; glyphSize: 18; text: qsTr("Back"); visible: bar.canGoBack; onClicked: bar.backRequested() }
        PlainText {
            anchors.verticalCenter: parent.verticalCenter
            leftPadding: Theme.s2
            text: bar.name
            font: Theme.label
            color: Window.active ? Theme.textSoft : Theme.textFaint
            visible: !Theme.narrow
        }
    }
    Row {
        anchors { right: parent.right; rightMargin: Theme.s1; verticalCenter: parent.verticalCenter }

        StripButton { glyph: "chat-square-heart"; text: qsTr("Send feedback"); visible: bar.hasFeedback && !Theme.narrow; onClicked: bar.feedbackRequested() }
        StripButton { glyph: "fullscreen"; text: qsTr("Full screen"); glyphSize: 14; visible: !Theme.narrow; onClicked: bar.fullScreenRequested() }
        StripButton { glyph: "dash-lg"; glyphSize: 14; text: qsTr("Minimise"); onClicked: bar.Window.window.showMinimized() }
        StripButton {
            readonly property bool undoes: bar.Window.visibility === Window.Maximized
            glyph: "square"
            glyphSize: 12
            text: undoes ? qsTr("Restore") : qsTr("Maximise")
            onClicked: undoes ? bar.Window.window.showNormal() : bar.Window.window.showMaximized()
        }
        StripButton { glyph: "x-lg"; glyphSize: 14; text: qsTr("Close"); onClicked: bar.Window.window.close() }
    }
}
