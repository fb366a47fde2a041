pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Controls.Basic
import Tavu.App

// A section of the settings: its lines, below whatever else it has to show.
KeyboardScroller {
    id: content

    required property SettingsFlyoutDataSourceBase section
    default property alias head: head.data

    // One line after the other, wherever in it the control stands.
    function step(event: KeyEvent, isForward: bool) {
        const next = focused?.nextItemInFocusChain(isForward) ?? null
        let part = next
        while (part && part !== contentItem)
            part = part.parent
        event.accepted = part !== null
        if (part) next.forceActiveFocus(isForward ? Qt.TabFocusReason : Qt.BacktabFocusReason)
    }

    flickableDirection: Flickable.VerticalFlick
    contentHeight: list.height
    interactive: contentHeight > height
    clip: true
    ScrollBar.vertical: SlimScrollBar {}
    Keys.onUpPressed: event => step(event, false)
    Keys.onDownPressed: event => step(event, true)
    onHeightChanged: if (focused) reveal(focused)          // a keyboard on the screen came up

    Column {
        id: list
        x: Theme.narrow ? Theme.pageMargin : Theme.s3
        width: content.width - x - (Theme.narrow ? Theme.pageMargin : Theme.s6)
        bottomPadding: Theme.s5

        Column { id: head; width: parent.width }
        Repeater {
            model: content.section.lines

            Loader {
                required property SettingLine item
                width: list.width
                Component.onCompleted: setSource(item.view, { line: item })
            }
        }
    }
}
