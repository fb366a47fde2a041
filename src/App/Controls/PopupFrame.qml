import QtQuick
import Tavu.App

// A floating card with a heading, its content, and buttons at its foot.
Card {
    id: frame

    property string heading
    property bool busy: false
    property int margin: Theme.s5
    default property alias content: body.data
    property alias buttons: foot.data

    implicitWidth: 400
    implicitHeight: column.implicitHeight + 2 * margin

    BusyLine { anchors { left: parent.left; right: parent.right; top: parent.top; leftMargin: frame.radius; rightMargin: frame.radius } running: frame.busy }

    Column {
        id: column
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: frame.margin }
        spacing: Theme.s4

        PlainText {
            width: parent.width
            text: frame.heading
            font: Theme.title
            color: Theme.text
            wrapMode: Text.WordWrap
            horizontalAlignment: Text.AlignLeft
            visible: text
            Accessible.role: Accessible.Heading
        }
        Column { id: body; width: parent.width }
        Row { id: foot; anchors.right: parent.right; spacing: Theme.s2; visible: children.length > 0 }
    }
}
