pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// The items of a play queue or playlist. A press plays an item. The handle at its end, Ctrl with an arrow key, and its
// menu move it; Delete removes it. The list opens at the playing item.
FocusScope {
    id: box

    required property PlayQueuePageDataSource list
    readonly property KeyboardScroller scroller: findScroller(parent)
    property bool isDragging: false            // an item: then the list does not scroll to the playing one
    property real placeBefore: NaN             // where the user had scrolled to when the last item began
    property bool isPointerDeliberate: false   // it has moved or rested since the list appeared below it
    readonly property bool isClickAccidental: pointer.hovered && !isPointerDeliberate

    // Without types: Qt 6.4 turns this loop into C++ that does not compile.
    function findScroller(item) {
        while (item && !(item as KeyboardScroller))
            item = item.parent
        return item as KeyboardScroller
    }
    function enter(x: real, fromBelow: bool) { tiles.Enter(tiles.mapFromItem(null, x, 0).x, fromBelow) }
    function takeKeyboard() { tiles.EnterInSight() }
    // Called when the list is shown again, or in another order.
    function showCurrent() { following.start() }
    function goToCurrent() {
        if (isDragging)
            return
        tiles.currentIndex = Math.max(0, list.currentRow)
        centering.start()
    }
    // Called when another item plays, before the list marks it. The list stays where it is when the user has moved the
    // keyboard focus from the item that played until now, or has scrolled away from it. When the list is still at the
    // same place as the next item plays, nobody is looking around any more.
    function followCurrent() {
        const row = list.currentRow
        if (row >= 0 && tiles.currentIndex !== row && hasFramedLineInSight())
            return
        const place = row < 0 || isInSight(row) ? NaN : scroller?.goal() ?? NaN
        const isFollowing = isNaN(place) || place === placeBefore
        if (isFollowing)
            Qt.callLater(goToNext)
        placeBefore = isFollowing ? NaN : place
    }
    function isInSight(row: int): bool {
        const line = tiles.TileAt(row)
        return line !== null && !scroller?.isAway(line)
    }
    function hasFramedLineInSight(): bool {
        return tiles.activeFocus && Theme.keyboardInUse && isInSight(tiles.currentIndex)
    }
    function goToNext() {
        // An item that the user has just clicked stays below the pointer, or a double click would also play another.
        if (tiles.currentIndex !== list.currentRow)
            goToCurrent()
    }
    // Without types, as above. Lays out what is new, from the lines outwards, or the end of the list is not known yet.
    function layOutCurrent() {
        for (let item = tiles; item && item !== scroller; item = item.parent)
            item.ensurePolished()
        const page = scroller as RowsView
        if (page) page.arrange()                        // or a new row has no height yet
        return scroller ? tiles.TileAt(tiles.currentIndex) : null
    }
    function move(item: NumberedEpisodeDataSource, step: int) {
        list.Move(item, item.number + step)
        list.Drop(item)
        revealing.start()
    }

    implicitHeight: tiles.height

    // Ignores a second click on the button that has opened the list: a "Remove" button may now be below the pointer.
    Timer { interval: 1000; running: box.isClickAccidental; onTriggered: box.isPointerDeliberate = true }
    HoverHandler {
        id: pointer
        property var origin: null
        onHoveredChanged: if (hovered && !origin) origin = Qt.point(point.scenePosition.x, point.scenePosition.y)
        onPointChanged: {
            const place = point.scenePosition
            const way = origin ? Math.max(Math.abs(place.x - origin.x), Math.abs(place.y - origin.y)) : 0
            if (way > 10) box.isPointerDeliberate = true                              // no hand is quite still
        }
    }

    Timer {
        id: following
        interval: 0                            // after the list has marked the playing item
        onTriggered: box.goToCurrent()
    }
    Timer {
        id: revealing
        interval: 0                            // after the lines have got their positions
        onTriggered: {
            const tile = box.layOutCurrent()
            if (tile) box.scroller.reveal(tile)
        }
    }
    Timer {
        id: centering
        interval: 0
        onTriggered: {
            const tile = box.layOutCurrent()
            if (tile) box.scroller.center(tile)         // shows what comes next, too
        }
    }

    TileView {
        id: tiles
        width: parent.width
        focus: true
        activeFocusOnTab: true
        columns: 1
        tileWidth: width
        model: box.list.items
        delegate: PlayQueueLine { lines: box }      // qmllint disable required
        onItemClicked: item => box.list.Play(item)
        onMenuRequested: (item, tile, place) => {
            menu.item = item
            menu.popup(tile, place)
        }

        property bool isNew: true
        property var scrollAnchor: null            // a line that was in view before a refresh, and its row
        property bool wasFramedInSight: false      // before a refresh
        function openAtCurrent() {
            if (!isNew || !box.list.items.count)
                return
            isNew = false
            box.goToCurrent()
        }
        Component.onCompleted: openAtCurrent()     // otherwise once the queue is loaded
        Connections {
            target: box.list
            function onRefreshing() {
                const tile = tiles.TileAt(tiles.IndexInSight()) as PlayQueueLine
                tiles.scrollAnchor = tile ? { item: tile.item, row: tile.item.number, height: tile.height } : null
                tiles.wasFramedInSight = !tiles.isNew && box.hasFramedLineInSight()
            }
            function onPropertiesChanged() {
                const shift = tiles.scrollAnchor?.item ? tiles.scrollAnchor.item.number - tiles.scrollAnchor.row : 0
                if (shift && box.scroller) box.scroller.scrollBy(shift * tiles.scrollAnchor.height, false)
                tiles.scrollAnchor = null
                // Of a long queue, a server sends another part after each change.
                if (tiles.wasFramedInSight) revealing.start()
                tiles.wasFramedInSight = false
                tiles.openAtCurrent()
            }
            function onReordered() { box.showCurrent() }
            function onReturned(row) {
                if (box.isDragging)
                    return
                tiles.currentIndex = row
                revealing.start()
            }
        }
    }
    ActionMenu {
        id: menu
        property NumberedEpisodeDataSource item
        readonly property int last: box.list.items.count - 1

        Action { text: qsTr("Play"); icon.name: "play-fill"; onTriggered: box.list.Play(menu.item) }
        Action {
            text: qsTr("Move up")
            icon.name: "arrow-up"
            enabled: box.list.canEdit && menu.item?.number > 0
            onTriggered: box.move(menu.item, -1)
        }
        Action {
            text: qsTr("Move down")
            icon.name: "arrow-down"
            enabled: box.list.canEdit && menu.item?.number < menu.last
            onTriggered: box.move(menu.item, 1)
        }
        Action {
            text: qsTr("Remove")
            icon.name: "trash"
            enabled: box.list.canEdit
            onTriggered: box.list.Delete(menu.item)
        }

        // Music that is related to a song. A Repeater would insert it between the other entries.
        readonly property int videos: item?.hasMusicVideo ? 1 : 0
        readonly property var leads: (videos ? [qsTr("Music video")] : [])
            .concat(item && !box.list.isPlaylist ? item.related : [])
        Instantiator {
            model: menu.leads
            onObjectAdded: (index, line) => menu.addItem(line)
            onObjectRemoved: (index, line) => menu.removeItem(line)
            delegate: MenuLine {
                required property string modelData
                required property int index
                text: modelData
                icon.name: index < menu?.videos ? "camera-video" : "music-note-list"
                beginsGroup: index === 0
                onTriggered: {
                    if (index < menu.videos) box.list.PlayMusicVideo(menu.item)
                    else box.list.PlayRelatedNext(menu.item, index - menu.videos)
                }
            }
        }
    }
}
