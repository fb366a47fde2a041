pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// A grid of tiles that fills the width exactly: as many columns as fit when tiles have nine tenths of `itemWidth`, then
// stretched. With one column it is a list. The tiles may be in groups under headings. "head" and "foot" scroll with
// them.
RowsView {
    id: view

    property ListModel model           // the tiles, without groups
    property ListModel groups          // or objects with a "title" and "items"
    property Component delegate
    property SelectedItems selectedItems
    property real itemWidth: Theme.posterWidth
    property int columns: 0            // 0: as many as fit
    property int columnSpacing: Theme.narrow ? Theme.s3 : Theme.s4
    property int rowSpacing: Theme.s5
    property color oddItemBackground: "transparent"    // for the lines of a list, from the first on
    property color evenItemBackground: "transparent"
    property bool hasClickableGroupHeaders: false
    property Item head
    property Item foot
    readonly property real tileWidth: single.tiles.tileWidth

    signal itemClicked(item: var)
    signal playRequested(item: var)
    signal menuRequested(item: var, tile: Item, place: point)
    signal groupClicked(group: var)

    component Place: Item {
        width: parent.width
        implicitHeight: childrenRect.height
        visible: children.length > 0
    }

    // When the tiles get another delegate or size, the tile in sight that `place` describes stays where it is.
    property var place: null
    onPlaceChanged: () => { if (place) Qt.callLater(settle) }

    function allGroups(): var {
        const groups = [single]
        for (let i = 0; i < others.count; ++i)
            groups.push(others.itemAt(i))
        return groups
    }
    function shownGroups(): var { return allGroups().filter(group => group.visible) }
    function findPlace(): var {                            // null when the view is at its beginning
        finishSlide()
        const seen = allGroups().filter(group => group.tiles.IndexInSight() >= 0)
        if (contentY <= first || !seen.length)
            return null
        const group = seen.find(group => group.activeFocus) ?? seen[0]
        const index = group.tiles.IndexInSight()
        return { group, index, top: group.tiles.TileAt(index).mapToItem(view, 0, 0).y }
    }
    function keepPlace() { if (!place) place = findPlace() }
    function returnTo(place: var) { jumpTo(place.group.topOf(place.index) - place.top) }
    function settle() {
        const kept = place
        if (!kept)                                         // `restorePlace` has settled it already
            return
        place = null
        allGroups().forEach(group => group.tiles.TopOf(0))
        arrange()
        returnTo(kept)
    }

    // Save and restore the scroll position when the user leaves the page and comes back, maybe to another width: see
    // PageFocus.
    function savePlace(): var {
        const seen = place ?? findPlace()
        return seen ? [allGroups().indexOf(seen.group), seen.index, seen.top] : []
    }
    function restorePlace(saved: var) {
        const group = allGroups()[saved[0]]
        if (!group)
            return
        place = { group, index: saved[1], top: saved[2] }
        settle()
    }

    // Scrolls this tile to the top, and makes it the current one for the keyboard.
    function showRow(index: int) {
        jumpTo(single.topOf(index) - topPadding)
        single.tiles.currentIndex = index
    }
    // The tile that has the focus or was pressed last; null when it is out of sight.
    function currentTile(): Item { return single.tiles.TileAt(single.tiles.currentIndex) }
    function indexInSight(): int { return single.tiles.IndexInSight() }
    // Prepares `group` for a click with Shift. The range may begin in another group, and includes the groups between.
    // Those that it had reached before are deselected.
    function extendRange(group: var) {
        const groups = shownGroups()
        const focused = groups.find(other => other.focus)
        const start = focused?.tiles.rangeOrigin ?? focused
        const first = groups.indexOf(start)
        if (first < 0)
            return
        const upTo = end => groups.filter((other, index) => other !== start &&
            (index - first) * (index - groups.indexOf(end)) <= 0)
        upTo(focused).forEach(other => other === focused ? other.tiles.DeselectRange() : other.tiles.DeselectAll())
        if (group === start)
            return
        const isDown = groups.indexOf(group) > first
        const last = other => other.model.count - 1
        start.tiles.ReturnToChosen()
        start.tiles.SelectUpTo(isDown ? last(start) : 0)
        upTo(group).filter(other => other !== group).forEach(between => between.tiles.SelectAll())
        group.tiles.currentIndex = isDown ? 0 : last(group)
        group.tiles.rangeOrigin = start
    }
    // Home and End lead to the first and the last tile of all groups. False when this group has it.
    function goToOuterGroup(group: var, isEnd: bool): bool {
        const groups = shownGroups()
        const outer = groups[isEnd ? groups.length - 1 : 0]
        if (outer === group)
            return false
        outer.tiles.currentIndex = isEnd ? outer.model.count - 1 : 0
        outer.tiles.TileAt(outer.tiles.currentIndex).forceActiveFocus(Qt.OtherFocusReason)
        return true
    }
    function selectAll() { allGroups().forEach(group => group.tiles.SelectAll()) }
    // Gives the focus to a tile in sight. If the grid itself had it, an arrow key would lead to the first tile.
    function takeKeyboard() { single.takeKeyboard() }

    Keys.onPressed: event => {
        event.accepted = selectedItems !== null && event.matches(StandardKey.SelectAll)
        if (event.accepted) selectAll()
    }
    onModelChanged: selectedItems?.Clear()                 // the selected tiles are not visible any more
    onDelegateChanged: keepPlace()
    onColumnsChanged: keepPlace()
    onItemWidthChanged: keepPlace()
    onWidthChanged: keepPlace()
    onContentHeightChanged: if (place) returnTo(place)     // before the next frame

    spacing: Theme.s6
    bottomPadding: Theme.s5

    Place { children: view.head ? [view.head] : [] }
    TileGroup { id: single; width: parent.width; grid: view; model: view.model }
    Repeater {
        id: others
        model: view.groups

        TileGroup {
            id: group
            required property var item
            width: parent.width
            grid: view
            title: item.title
            model: item.items
            onHeaderClicked: view.groupClicked(item)
        }
    }
    Place { children: view.foot ? [view.foot] : [] }
}
