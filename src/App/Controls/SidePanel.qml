import QtQuick
import Tavu.App

// Choices beside the page: a panel at the end edge, one at a time, closed by a press outside. The title
// bar stays free.
Item {
    id: panel

    property string heading
    property bool busy: false
    property int panelWidth: 400
    property bool dims: true
    default property alias content: body.data
    property alias tools: tools.data           // beside the heading

    signal closed

    anchors { fill: parent; topMargin: Theme.titleBar }

    Rectangle { anchors.fill: parent; color: Qt.rgba(0.02, 0.025, 0.035, 0.62); visible: panel.dims }
    TapHandler { onTapped: panel.closed() }

    Rectangle {
        anchors { right: parent.right; top: parent.top; bottom: parent.bottom; margins: Theme.narrow ? 0 : Theme.s3; topMargin: 0 }
        width: Math.min(panel.panelWidth, panel.width)
        radius: Theme.narrow ? 0 : Theme.radiusLarge
        color: Theme.surface
        border { width: 1; color: Theme.hairline }

        Shadow { reach: 48; opacity: 0.8 }
        MouseArea { anchors.fill: parent }     // presses inside do not close

        PlainText {
            id: title
            anchors { left: parent.left; leftMargin: Theme.s5; top: parent.top; topMargin: Theme.s5 }
            text: panel.heading
            font: Theme.headline
            color: Theme.text
            Accessible.role: Accessible.Heading
        }
        Row {
            anchors { right: parent.right; rightMargin: Theme.s3; verticalCenter: title.verticalCenter }

            Row { id: tools }
            IconButton { glyph: "x-lg"; glyphSize: 16; text: qsTr("Close"); onClicked: panel.closed() }
        }
        BusyLine { anchors { left: parent.left; right: parent.right; top: title.bottom; topMargin: Theme.s4 } running: panel.busy }
        Item { id: body; anchors { fill: parent; topMargin: 84; bottomMargin: Theme.s3 } clip: true }
    }
}
