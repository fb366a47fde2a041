pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// A section of the settings: its lines, below any other content that the section adds.
RowsView {
    id: content

    required property SettingsFlyoutDataSourceBase section
    default property alias head: head.data

    // Moves the focus to the first visible control or, without one, to the first of all.
    function enter(event: KeyEvent) { event.accepted = go(1, 0) }

    isForm: true
    interactive: contentHeight > height
    clip: true
    Keys.onDownPressed: event => event.accepted = true     // or the last line would lead to the sections beside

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
