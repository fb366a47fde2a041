import QtQuick
import QtQuick.Templates
import Tavu.App

// A floating card with a heading, its content, and buttons at its foot. Content that does not fit scrolls above the
// buttons. In a narrow window it is a whole page, unless it is brief.
Card {
    id: frame

    property string heading
    readonly property alias headingText: words
    property bool busy: false
    property bool isBrief: false       // a question or a form, not a list
    property int margin: Theme.narrow ? Theme.s4 : Theme.s5
    default property alias content: body.data
    property alias buttons: foot.data
    readonly property bool isPage: width === Window.width
    function reveal(part: Item) { scroller.reveal(part) }

    // A list that becomes shorter keeps its height while the pointer is in it. Otherwise the buttons below it would move
    // under the pointer, and take a click that was meant for a line.
    readonly property real neededHeight: Math.ceil(column.implicitHeight) + Theme.s2 +
        (foot.visible ? foot.height + margin : 0)
    readonly property bool keepsHeight: pointer.hovered && foot.visible && !isBrief
    property real keptHeight: 0
    function fitHeight() { keptHeight = keepsHeight ? Math.max(keptHeight, neededHeight) : neededHeight }
    onNeededHeightChanged: fitHeight()
    onKeepsHeightChanged: fitHeight()
    HoverHandler { id: pointer }

    implicitWidth: 400
    implicitHeight: keptHeight
    radius: isPage ? 0 : Theme.radiusLarge
    color: isPage ? Theme.surface : Theme.raised
    border.width: isPage ? 0 : 1
    Keys.onPressed: event => scroller.takePageKey(event)       // also while a button has the focus

    BusyLine {
        anchors {
            left: parent.left
            right: parent.right
            top: parent.top
            leftMargin: frame.radius
            rightMargin: frame.radius
        }
        running: frame.busy
    }

    KeyboardScroller {
        id: scroller
        anchors {
            left: parent.left
            right: parent.right
            top: parent.top
            bottom: foot.visible ? foot.top : parent.bottom
            bottomMargin: Theme.s2
        }
        flickableDirection: Flickable.VerticalFlick
        contentHeight: column.implicitHeight
        interactive: contentHeight > height
        clip: interactive
        ScrollBar.vertical: CardScrollBar { card: scroller }

        Column {
            id: column
            x: frame.margin
            width: scroller.width - 2 * frame.margin
            topPadding: frame.margin
            bottomPadding: foot.visible ? Theme.s2 : frame.margin - Theme.s2
            spacing: Theme.s4

            PlainText {
                id: words
                width: parent.width
                text: frame.heading.length > 200 ? frame.heading.slice(0, 199) + "…" : frame.heading
                font: Theme.title
                color: Theme.text
                wrapMode: Text.Wrap                // names may be one long word
                horizontalAlignment: Text.AlignLeft
                visible: text
                Accessible.role: Accessible.Heading
            }
            Column { id: body; width: parent.width }
        }
    }
    // The buttons: side by side or, where that is too wide, one below the other.
    Flow {
        id: foot

        readonly property real room: frame.width - 2 * frame.margin
        readonly property real rowWidth: {
            let width = 0
            for (let i = 0; i < children.length; ++i)
                if (children[i].visible && children[i].implicitWidth > 0)      // a Repeater has none
                    width += children[i].implicitWidth + (width > 0 ? spacing : 0)
            return width
        }
        readonly property real stackedWidth: rowWidth > room ? room : 0        // 0: each button has its own

        onStackedWidthChanged: arranging.start()
        onChildrenChanged: arranging.start()

        anchors { right: parent.right; bottom: parent.bottom; margins: frame.margin }
        width: Math.min(room, rowWidth)
        spacing: Theme.s2
        visible: children.length > 0
    }
    Timer {
        id: arranging
        interval: 0                    // later, since a button changes its implicit width as soon as it gets a width
        onTriggered: {
            for (let i = 0; i < foot.children.length; ++i) {
                const button = foot.children[i] as ActionButton
                if (button) button.width = foot.stackedWidth > 0 ? foot.stackedWidth : undefined
            }
        }
    }
}
