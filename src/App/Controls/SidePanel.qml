import QtQuick
import Tavu.App

// A panel beside the page: the view of a FlyoutDataSource, from which it has its heading. A FlyoutContainer shows it
// along the end edge of the window.
Rectangle {
    id: panel

    property FlyoutContainer popup: null
    property string heading: popup?.dataSource.header ?? ""
    property bool busy: false
    default property alias content: body.data
    property alias tools: tools.data           // beside the heading

    implicitWidth: 400
    radius: Theme.narrow ? 0 : Theme.radiusLarge
    color: Theme.surface
    border { width: Theme.narrow ? 0 : 1; color: Theme.hairline }

    Shadow { reach: 48; opacity: 0.8; visible: !Theme.narrow }

    PlainText {
        id: title
        anchors {
            left: parent.left
            leftMargin: Theme.narrow ? Theme.pageMargin : Theme.s5
            right: buttons.left
            top: parent.top
            topMargin: Theme.s5
        }
        text: panel.heading
        font: whole.advanceWidth <= width ? Theme.headline : Theme.title
        color: Theme.text
        elide: Text.ElideRight
        horizontalAlignment: Text.AlignLeft
        Accessible.role: Accessible.Heading

        TextMetrics { id: whole; font: Theme.headline; text: panel.heading }
    }
    Row {
        id: buttons
        anchors {
            right: parent.right
            rightMargin: Theme.narrow ? Theme.s1 : Theme.s3
            verticalCenter: title.verticalCenter
        }

        Row { id: tools }
        IconButton { glyph: "x-lg"; glyphSize: 16; text: qsTr("Close"); onClicked: panel.popup.Close() }
    }
    BusyLine {
        id: line
        anchors { left: parent.left; right: parent.right; top: title.bottom; topMargin: Theme.s4 }
        running: panel.busy
    }
    Item {
        id: body
        anchors {
            left: parent.left
            right: parent.right
            top: line.bottom
            topMargin: 1
            bottom: parent.bottom
            bottomMargin: Theme.s3
        }
        clip: true
    }
}
