pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Controls.Basic
import Tavu.App

// A section of the settings: its lines, below whatever else it has to show.
KeyboardScroller {
    id: content

    required property SettingsFlyoutDataSourceBase section
    default property alias head: head.data

    // To the first control, wherever it stands.
    function enter(event: KeyEvent) { go(contentItem.nextItemInFocusChain(true), Qt.TabFocusReason, event) }
    function go(next: Item, reason: int, event: KeyEvent) {
        let part = next
        while (part && part !== contentItem)
            part = part.parent
        event.accepted = part !== null
        if (part) next.forceActiveFocus(reason)
    }

    flickableDirection: Flickable.VerticalFlick
    contentHeight: list.height
    interactive: contentHeight > height
    clip: true
    ScrollBar.vertical: SlimScrollBar {}
    // One line after the other, wherever in it the control stands.
    Keys.onUpPressed: event => go(focused.nextItemInFocusChain(false), Qt.BacktabFocusReason, event)
    Keys.onDownPressed: event => go(focused.nextItemInFocusChain(true), Qt.TabFocusReason, event)
    onHeightChanged: if (focused) reveal(focused)          // a keyboard on the screen came up

    Column {
        id: list
        x: Theme.narrow ? Theme.pageMargin : LayoutMirroring.enabled ? Theme.s6 : Theme.s3
        width: content.width - (Theme.narrow ? 2 * Theme.pageMargin : Theme.s3 + Theme.s6)
        bottomPadding: Theme.s5

        Column { id: head; width: parent.width }
        Repeater {
            model: content.section.lines

            Loader {
                required property SettingLine item
                width: list.width
                visible: item.isVisible
                Component.onCompleted: setSource(item.view, { line: item })
            }
        }
    }
}
