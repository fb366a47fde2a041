import QtQuick
import Tavu.App

// The head of a page about work in the background: how much of it is done, and in words what goes on.
Item {
    id: head

    property alias value: ring.value           // 0 to 1
    property alias hasRing: ring.visible
    property bool isComplete: false
    property alias title: heading.text
    property alias titleColor: heading.color
    property alias text: facts.text
    property alias hint: trouble.text

    implicitHeight: Math.max(ring.visible ? ring.height : 0, words.height)

    ProgressRing {
        id: ring
        anchors { left: parent.left; verticalCenter: parent.verticalCenter }
        hasText: !head.isComplete

        Icon { anchors.centerIn: parent; glyph: "cloud-check"; size: 24; color: Theme.accent; visible: head.isComplete }
    }
    Column {
        id: words
        anchors {
            left: ring.visible ? ring.right : parent.left
            leftMargin: ring.visible ? Theme.s5 : 0
            right: parent.right
            verticalCenter: parent.verticalCenter
        }
        spacing: Theme.s1

        component Line: PlainText {
            width: parent.width
            font: Theme.body
            color: Theme.textSoft
            wrapMode: Text.Wrap
            horizontalAlignment: Text.AlignLeft
            visible: text
        }

        Line { id: heading; font: Theme.title; color: Theme.text }
        Line { id: facts }
        Line { id: trouble; color: Theme.danger }
    }
}
