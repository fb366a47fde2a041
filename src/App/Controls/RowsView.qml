import QtQuick
import Tavu.App

// Rows below each other, for a whole page: rows of tiles, grids, headings, buttons. Up and Down go from
// one to the next, to what is nearest there. A row that has its own way of taking the keyboard has a
// function "enter(x, fromBelow)", with x in the scene.
KeyboardScroller {
    id: view

    property real margin: 0            // at both sides
    default property alias rows: column.data
    property alias spacing: column.spacing
    property alias topPadding: column.topPadding
    property alias bottomPadding: column.bottomPadding

    function stands(item: Item, row: Item): bool {
        while (item && item !== row)
            item = item.parent
        return item !== null
    }

    // False when no further row takes the keyboard.
    function go(step: int): bool {
        const rows = Array.from(column.children)
        let at = rows.findIndex(row => stands(focused, row))   // -1 while the page itself has the keyboard
        const begin = LayoutMirroring.enabled ? width : 0
        const x = focused.mapToItem(null, at < 0 ? begin : focused.width / 2, 0).x
        while ((at += step) >= 0 && at < rows.length) {
            const row = rows[at]
            if (!row.visible || !row.enabled)
                continue
            if (row.enter) {
                row.enter(x, step < 0)
                return true
            }
            const inside = row.activeFocusOnTab ? row : row.nextItemInFocusChain(true)
            if (inside && stands(inside, row)) {
                inside.forceActiveFocus(Qt.TabFocusReason)
                return true
            }
        }
        return false
    }

    // Gives all rows their places at once.
    function arrange() { column.forceLayout() }

    flickableDirection: Flickable.VerticalFlick
    contentHeight: column.height
    Keys.onUpPressed: event => event.accepted = go(-1)
    Keys.onDownPressed: event => event.accepted = go(1)

    Column {
        id: column
        x: view.margin
        width: view.width - 2 * view.margin
    }
}
