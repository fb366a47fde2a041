import QtQuick
import Tavu.App

// A Flickable for one direction that keeps the focused item in sight, together with its whole row where there is room
// for that.
Flickable {
    id: scroller

    property real clearance: Theme.s5                  // between the focused item and the edge
    readonly property bool isRow: flickableDirection === Flickable.HorizontalFlick
    readonly property real extent: isRow ? width : height
    readonly property real first: isRow ? originX - leftMargin : originY - topMargin
    readonly property real last: Math.max(first, isRow ? originX + contentWidth + rightMargin - width
                                                       : originY + contentHeight + bottomMargin - height)
    readonly property Item focused: Window.activeFocusItem

    // The scroll position, or the one that a running animation leads to.
    function goal(): real { return slide.running ? slide.to : isRow ? contentX : contentY }

    function slideTo(position: real, duration: int) {
        slide.to = Math.max(first, Math.min(last, position))
        slide.duration = duration
        slide.restart()
    }

    function finishSlide() { slide.complete() }
    function jumpTo(position: real) {
        slide.stop()
        const place = Math.max(first, Math.min(last, position))
        if (isRow) contentX = place
        else contentY = place
    }

    // False when the view is at its end already.
    function scrollBy(distance: real, isSmooth: bool): bool {
        const position = Math.max(first, Math.min(last, goal() + distance))
        if (position === goal())
            return false
        if (isSmooth) slideTo(position, Theme.calm)
        else jumpTo(position)
        return true
    }

    // Lets the page keys scroll a long text in which nothing takes the focus.
    function takePageKey(event: KeyEvent) {
        const ways = { [Qt.Key_PageUp]: -0.9 * extent, [Qt.Key_PageDown]: 0.9 * extent, [Qt.Key_Home]: -Infinity,
            [Qt.Key_End]: Infinity }
        const way = ways[event.key]
        event.accepted = !isRow && way !== undefined && !(event.modifiers & ~Qt.KeypadModifier) && scrollBy(way, true)
    }

    function reveal(item: Item) {
        if (item instanceof TileView)
            return                                     // one of its tiles is about to get the focus
        const length = thing => isRow ? thing.width : thing.height
        const top = item.mapToItem(contentItem, 0, 0)
        if (goal() === first && (isRow ? top.x : top.y) + length(item) + Theme.s2 <= first + extent)
            return                                     // the item is in sight, and so is all above it
        let shown = item
        let above = item
        for (; above && above !== contentItem; above = above.parent) {
            if (length(above) + 2 * clearance <= extent)
                shown = above
        }
        if (!above)
            return                                     // the item is not in this view
        const place = shown.mapToItem(contentItem, 0, 0)
        let begin = (isRow ? place.x : place.y) - clearance
        const end = begin + length(shown) + 2 * clearance
        if (!isRow && begin < first + 2 * clearance && end - extent <= first)
            begin = first                              // with the heading above it
        const wanted = Math.min(begin, Math.max(goal(), end - extent))
        if (wanted !== goal())
            slideTo(wanted, Theme.calm)
    }

    // Scrolls the item to the middle, as far as the view reaches.
    function center(item: Item) {
        const middle = item.mapToItem(contentItem, item.width / 2, item.height / 2)
        slideTo((isRow ? middle.x : middle.y) - extent / 2, Theme.calm)
    }

    // Whether less than half of the item is in sight.
    function isAway(item: Item): bool { return isBeyond(item, extent) }
    function isBeyond(item: Item, extent: real): bool {
        const length = isRow ? item.width : item.height
        const place = item.mapToItem(contentItem, 0, 0)
        const begin = (isRow ? place.x : place.y) - goal()
        const seen = Math.min(begin + length, extent) - Math.max(begin, 0)
        return seen < Math.min(length, extent) / 2
    }

    // Scrolls back to the focused item when the wheel has moved it out of sight. True when that was so.
    function scrollBackTo(item: Item): bool {
        const wasAway = isAway(item)
        if (wasAway)
            reveal(item)
        return wasAway
    }

    // When an on-screen keyboard opens or the window becomes lower, the focused item is scrolled back into sight,
    // unless the user had scrolled away from it before.
    property real formerExtent
    onExtentChanged: {
        if (!isRow && focused && !isBeyond(focused, formerExtent))
            returning.restart()
        formerExtent = extent
    }

    Timer {
        id: returning
        interval: 0                                    // runs after the new layout
        onTriggered: if (scroller.focused) scroller.reveal(scroller.focused)
    }

    boundsBehavior: Flickable.StopAtBounds
    Keys.onPressed: event => takePageKey(event)
    onFocusedChanged: if (focused && Theme.keyboardInUse) reveal(focused)
    // The end may come nearer during the animation, as in a popup that is still growing.
    onLastChanged: if (slide.running && slide.to > last) slideTo(last, slide.duration)
    onMovementStarted: slide.stop()

    NumberAnimation {
        id: slide
        target: scroller
        property: scroller.isRow ? "contentX" : "contentY"
        easing.type: Theme.arrive
    }
}
