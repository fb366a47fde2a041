import QtQuick
import QtQuick.Controls.Basic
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

    // What takes the keyboard there; null when nothing does.
    function entry(row: var): Item {
        if (!row.visible || !row.enabled)
            return null
        const inside = row.activeFocusOnTab ? row : row.nextItemInFocusChain(true)
        if (!stands(inside, row))
            return null
        return row.enter ? row : inside
    }

    // To the next row, and over all others that are less than the distance away. False when no further one takes the keyboard.
    function go(step: int, distance: real): bool {
        const rows = Array.from(column.children)
        const at = rows.findIndex(row => stands(focused, row))   // -1 while the page itself has the keyboard
        const begin = LayoutMirroring.enabled ? width : 0
        const x = focused.mapToItem(null, at < 0 ? begin : focused.width / 2, 0).x
        const isWithin = row => Math.abs(row.y - (at < 0 ? 0 : rows[at].y)) < distance
        let next = null
        for (let i = at + step; i >= 0 && i < rows.length && (!next || isWithin(rows[i])); i += step)
            next = entry(rows[i]) ?? next
        const isFromBelow = distance === Infinity ? step > 0 : step < 0    // Home and End lead to the very ends
        if (next?.enter) next.enter(x, isFromBelow)
        else next?.forceActiveFocus(Qt.TabFocusReason)
        return next !== null
    }

    // When the wheel has left the row with this item behind, the keyboard goes to the first one in sight.
    function catchUp(item: Item): bool {
        const rows = Array.from(column.children)
        const next = rows.some(row => stands(item, row) && isAway(row)) ? rows.find(row => !isAway(row) && entry(row)) : null
        if (!next)
            return false
        if (next.takeKeyboard) next.takeKeyboard()             // a long one, somewhere in its middle
        else if (next.enter) next.enter(item.mapToItem(null, item.width / 2, 0).x, false)
        else entry(next).forceActiveFocus(Qt.TabFocusReason)
        return true
    }

    // Gives all rows their places at once.
    function arrange() { column.forceLayout() }

    flickableDirection: Flickable.VerticalFlick
    contentHeight: column.height
    ScrollBar.vertical: SlimScrollBar {}
    Keys.onUpPressed: event => event.accepted = go(-1, 0)
    Keys.onDownPressed: event => event.accepted = go(1, 0)

    Column {
        id: column
        Keys.onPressed: event => {
            const ways = { [Qt.Key_PageUp]: [-1, view.height], [Qt.Key_PageDown]: [1, view.height], [Qt.Key_Home]: [-1, Infinity], [Qt.Key_End]: [1, Infinity] }
            const way = ways[event.key]
            event.accepted = way !== undefined && !(event.modifiers & ~Qt.KeypadModifier) && view.go(way[0], way[1])
        }
        x: view.margin
        width: view.width - 2 * view.margin
    }
}
