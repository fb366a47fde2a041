import QtQuick
import Tavu.App

// A Flickable, for one direction, that keeps whatever has the keyboard in sight: together with the row
// that it stands in, where there is room for that.
Flickable {
    id: scroller

    property real clearance: Theme.s5                  // between it and the edge
    readonly property bool isRow: flickableDirection === Flickable.HorizontalFlick
    readonly property real first: isRow ? originX - leftMargin : originY - topMargin
    readonly property real last: Math.max(first, isRow ? originX + contentWidth + rightMargin - width
                                                       : originY + contentHeight + bottomMargin - height)
    readonly property Item focused: Window.activeFocusItem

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

    function reveal(item: Item) {
        const view = isRow ? width : height
        const length = thing => isRow ? thing.width : thing.height
        let shown = item
        let above = item
        for (; above && above !== contentItem; above = above.parent) {
            if (length(above) + 2 * clearance <= view)
                shown = above
        }
        if (!above)
            return                                     // it is somewhere else
        const place = shown.mapToItem(contentItem, 0, 0)
        const begin = (isRow ? place.x : place.y) - clearance
        const end = begin + length(shown) + 2 * clearance
        const now = slide.running ? slide.to : isRow ? contentX : contentY
        const wanted = Math.min(begin, Math.max(now, end - view))
        if (wanted !== now)
            slideTo(wanted, Theme.calm)
    }

    boundsBehavior: Flickable.StopAtBounds
    onFocusedChanged: if (focused && Theme.keyboardInUse) reveal(focused)
    // On the way the end may come nearer, as in a popup that is still growing.
    onLastChanged: if (slide.running && slide.to > last) slideTo(last, slide.duration)
    onMovementStarted: slide.stop()

    NumberAnimation {
        id: slide
        target: scroller
        property: scroller.isRow ? "contentX" : "contentY"
        easing.type: Theme.arrive
    }
}
