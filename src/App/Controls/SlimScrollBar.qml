import QtQuick
import QtQuick.Templates
import Tavu.App

// The scroll bar at the end edge of a view: thin while the view scrolls or the pointer is near, and broad enough to be
// dragged while the pointer is on it. Otherwise it is hidden, unless it `stays`, and always when there is nothing to
// scroll. Menus and popups have a CardScrollBar.
//     ScrollBar.vertical: SlimScrollBar {}
ScrollBar {
    id: bar

    property bool stays: false
    property int inset: 6                      // room for the edge that resizes the window
    readonly property bool isUsed: hovered || pressed
    readonly property alias isSeen: line.visible
    readonly property bool isWanted: size < 1 && (stays || isUsed || near.hovered || lingering.running)

    implicitWidth: implicitContentWidth + leftPadding + rightPadding
    policy: ScrollBar.AlwaysOn                 // `isWanted` decides whether it is visible
    minimumSize: height > 0 ? Math.min(1, Theme.s7 / height) : 0
    visible: size < 1
    topPadding: Theme.s1
    bottomPadding: Theme.s1
    leftPadding: mirrored ? inset : Theme.s1
    rightPadding: mirrored ? Theme.s1 : inset
    background: null
    Accessible.ignored: true                   // with the keyboard, people go from row to row
    onPositionChanged: lingering.restart()

    contentItem: Item {                        // qmllint disable deferred-property-id
        implicitWidth: 10

        Rectangle {
            id: line
            anchors { top: parent.top; bottom: parent.bottom; right: parent.right }
            visible: opacity > 0
            width: bar.isUsed ? 10 : 4
            radius: width / 2
            color: bar.pressed ? Theme.textSoft : bar.isUsed ? Theme.textFaint : Theme.glass
            opacity: bar.isWanted ? 1 : 0

            Behavior on opacity { NumberAnimation { duration: Theme.calm } }
            Behavior on width { NumberAnimation { duration: Theme.quick } }
        }
    }

    Timer { id: lingering; interval: 1000 }
    Item {
        anchors { top: parent.top; bottom: parent.bottom; right: parent.right }
        width: Theme.s8
        HoverHandler { id: near }
    }
}
