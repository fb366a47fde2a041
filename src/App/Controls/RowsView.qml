import QtQuick
import QtQuick.Templates
import Tavu.App

// Rows below each other, for a whole page: rows of tiles, grids, headings, buttons. Up and Down move the focus from row
// to row, to the nearest item there. A row that chooses this item itself has a function "enter(x, fromBelow)", with x
// in the scene.
KeyboardScroller {
    id: view

    property real margin: 0            // at both sides
    default property alias rows: column.data
    property alias spacing: column.spacing
    property alias topPadding: column.topPadding
    property alias bottomPadding: column.bottomPadding
    property bool isForm: false        // Up and Down go from line to line of controls instead of from row to row

    function stands(item: Item, row: Item): bool {
        while (item && item !== row)
            item = item.parent
        return item !== null
    }

    // The item that takes the focus in this row; null when there is none.
    function entry(row: var): Item {
        if (!row.visible || !row.enabled)
            return null
        const inside = row.activeFocusOnTab ? row : row.nextItemInFocusChain(true)
        if (!stands(inside, row))
            return null
        return row.enter ? row : inside
    }

    // What Up and Down lead to, in order: the rows or, in a form, the first control of each line.
    function stops(): var {
        if (!isForm)
            return Array.from(column.children)
        const controls = []
        for (let next = column.nextItemInFocusChain(true); stands(next, column) && !controls.includes(next);
            next = next.nextItemInFocusChain(true))
            controls.push(next)
        return controls.filter((control, i) => i === 0 || !areBeside(control, controls[i - 1]))
    }
    function areBeside(one: Item, other: Item): bool {
        const top = one.mapToItem(other, 0, 0).y
        return top < other.height && top + one.height > 0
    }
    function take(row: var, x: real, fromBelow: bool) {
        if (row.enter) row.enter(x, fromBelow)
        else entry(row).forceActiveFocus(Qt.TabFocusReason)
    }

    // Moves the focus to the next row, and on past all rows that are less than `distance` away. False when no further
    // row takes the focus.
    function go(step: int, distance: real): bool {
        const rows = stops()
        const isAt = row => stands(focused, row) || isForm && stands(focused, column) && areBeside(focused, row)
        const at = rows.findIndex(isAt)                        // -1 while the page itself has the focus
        const begin = LayoutMirroring.enabled ? width : 0
        const x = focused.mapToItem(null, at < 0 ? begin : focused.width / 2, 0).x
        if (at < 0 && step > 0 && distance === 0 && focusRowInSight(x))
            return true
        const top = row => row.mapToItem(column, 0, 0).y
        const isWithin = row => Math.abs(top(row) - (at < 0 ? 0 : top(rows[at]))) < distance
        let next = null
        for (let i = at + step; i >= 0 && i < rows.length && (!next || isWithin(rows[i])); i += step)
            if (entry(rows[i])) next = rows[i]
        const isFromBelow = distance === Infinity ? step > 0 : step < 0    // Home and End lead to the very ends
        if (next) take(next, x, isFromBelow)
        return next !== null
    }

    // Moves the focus to the first row in sight. False when no row there takes it.
    function focusRowInSight(x: real): bool {
        const next = stops().find(row => !isAway(row) && entry(row))
        if (next?.takeKeyboard) next.takeKeyboard()            // a long grid takes it at a tile in sight
        else if (next) take(next, x, false)
        return next !== undefined
    }
    // Moves the focus to a row in sight when the wheel has moved the row of this item out of sight. A long grid that is
    // still in sight does the same for its own tiles.
    function focusInSight(item: Item): bool {
        return stops().some(row => stands(item, row) && isAway(row)) && focusRowInSight(middle(item))
    }
    // The same for Home and End, which lead past all rows.
    function focusBegin(item: Item): bool { return isAway(item) && go(-1, Infinity) }
    function focusEnd(item: Item): bool { return isAway(item) && go(1, Infinity) }
    // The same when the focus comes back from another part of the window, to an item that is out of sight now.
    function restoreFocus(item: Item): bool { return isAway(item) && focusRowInSight(middle(item)) }
    function middle(item: Item): real { return item.mapToItem(null, item.width / 2, 0).x }

    // Lays out all rows at once.
    function arrange() { column.forceLayout() }

    flickableDirection: Flickable.VerticalFlick
    contentHeight: column.height
    ScrollBar.vertical: SlimScrollBar {}
    Keys.onUpPressed: event => event.accepted = go(-1, 0)
    Keys.onDownPressed: event => event.accepted = go(1, 0)

    Column {
        id: column
        Keys.onPressed: event => {
            const ways = { [Qt.Key_PageUp]: [-1, view.height], [Qt.Key_PageDown]: [1, view.height],
                [Qt.Key_Home]: [-1, Infinity], [Qt.Key_End]: [1, Infinity] }
            const way = ways[event.key]
            event.accepted = way !== undefined && !(event.modifiers & ~Qt.KeypadModifier) && view.go(way[0], way[1])
        }
        x: view.margin
        width: view.width - 2 * view.margin
    }
}
