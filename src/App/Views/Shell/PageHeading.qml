import QtQuick
import Tavu.App

// The heading above a page, with its trail and its commands. In a narrow window, the commands are along the bottom.
Item {
    id: heading

    property PageChrome chrome                 // null before the first page
    readonly property real topRoom: header.height
    readonly property real bottomRoom: Theme.narrow && bar.visible ? bar.height : 0

    signal pageWanted                          // an arrow key leads to the page
    signal searchRequested

    Item {
        id: header
        anchors {
            left: parent.left
            right: parent.right
            top: parent.top
            leftMargin: Theme.pageMargin
            rightMargin: Theme.narrow ? Theme.s2 : Theme.s5
        }
        height: visible ? Math.max(56, trail.height) : 0
        visible: (heading.chrome?.menu ?? PageChrome.Hidden) !== PageChrome.Hidden &&
            (trail.places.length > 0 || bar.shown > 0 && !Theme.narrow)
        Keys.onDownPressed: heading.pageWanted()

        // Of a trail that is too long, the end is in view, until the keyboard focus moves back along it.
        KeyboardScroller {
            id: space
            readonly property real edge: Theme.s2          // with room for the focus ring
            anchors {
                fill: parent
                leftMargin: -edge
                rightMargin: subject.anchors.rightMargin + (subject.visible ? subject.width + Theme.s4 : 0)
            }
            flickableDirection: Flickable.HorizontalFlick
            contentWidth: Math.max(width, edge + trail.width)
            interactive: contentWidth > width
            clip: interactive
            onLastChanged: {
                jumpTo(LayoutMirroring.enabled ? first : last)
                if (focused) reveal(focused)
            }

            Trail {
                id: trail
                anchors { left: parent.left; leftMargin: space.edge; verticalCenter: parent.verticalCenter }
                room: space.width - space.edge
                places: heading.chrome?.trail.titles ?? []
                onChosen: place => heading.chrome.trail.GoTo(place)
            }
        }
        PlainText {
            id: subject
            anchors {
                right: parent.right
                rightMargin: Theme.narrow ? search.width : bar.width + Theme.s4
                verticalCenter: parent.verticalCenter
            }
            text: bar.page?.subject ?? ""
            font: Theme.label
            color: Theme.textSoft
            visible: text
            Accessible.role: Accessible.Notification
        }
        IconButton {
            id: search
            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
            visible: Theme.narrow
            glyph: "search"
            text: qsTr("Search")
            TavuMetricsBehavior.action: "searchInput"
            onClicked: heading.searchRequested()
        }
    }
    CommandBar {
        id: bar
        readonly property PageCommands page: heading.chrome?.commands ?? null
        anchors { right: parent.right; rightMargin: Theme.narrow ? 0 : Theme.s5 }
        y: Theme.narrow ? parent.height - height : (header.height - height) / 2
        width: Theme.narrow ? parent.width : implicitWidth
        visible: shown > 0 && (Theme.narrow || header.visible)
        commands: page?.commands ?? []
        narrowCommands: page?.narrowCommands ?? []
        more: page?.more ?? []
        Keys.onPressed: event => { if (event.key === (Theme.narrow ? Qt.Key_Up : Qt.Key_Down)) heading.pageWanted() }

        Connections {
            target: bar.page
            function onMoreToggled(): void { bar.toggleMore() }
        }
    }
}
