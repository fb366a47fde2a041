import QtQuick
import Tavu.App

// A heading above one row of tiles that scrolls sideways. The last tile shows only in part, which says that there is
// more; arrows beside the heading scroll a page at a time.
FocusScope {
    id: hub

    property string heading
    property real margin: Theme.pageMargin
    property alias model: tiles.model
    property alias delegate: tiles.delegate
    property alias tileWidth: tiles.tileWidth
    property alias tiles: tiles

    signal itemClicked(item: var)
    signal playRequested(item: var)
    signal menuRequested(item: var, tile: Item, place: point)

    function enter(x: real, fromBelow: bool) {
        tiles.Enter(tiles.mapFromItem(null, x, 0).x, fromBelow)
    }

    // Scrolls by as many tiles as are completely visible; forwards is the direction of reading. A tile that was cut off
    // at the edge comes first on the next page.
    function turn(pages: int) {
        const step = tiles.tileWidth + tiles.columnSpacing
        const seen = Math.max(1, Math.floor((area.width - margin + tiles.columnSpacing) / step))
        const now = (tiles.isMirrored ? area.last - area.contentX : area.contentX - area.first) / step
        const next = ((pages > 0 ? Math.floor(now) : Math.ceil(now)) + pages * seen) * step
        area.slideTo(tiles.isMirrored ? area.last - next : area.first + next, Theme.slow)
    }

    implicitHeight: area.y + area.height
    visible: tiles.model !== null && tiles.model.count > 0

    // For the pointer only: the keyboard moves from tile to tile.
    component PageButton: IconButton {
        implicitWidth: 36
        implicitHeight: 36
        glyphSize: 16
        focusPolicy: Qt.NoFocus
    }

    Item {
        id: head
        anchors { left: parent.left; right: parent.right; leftMargin: hub.margin; rightMargin: hub.margin }
        height: hub.heading ? Math.max(36, words.height) : 0
        visible: hub.heading

        PlainText {
            id: words
            anchors {
                left: parent.left
                right: buttons.visible ? buttons.left : parent.right
                verticalCenter: parent.verticalCenter
            }
            text: hub.heading
            font: Theme.title
            color: Theme.text
            elide: Text.ElideRight
            horizontalAlignment: Text.AlignLeft
            Accessible.role: Accessible.Heading
        }
        Row {
            id: buttons
            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
            visible: !Theme.narrow && area.last > area.first

            PageButton {
                glyph: "chevron-left"
                text: qsTr("Previous page")
                enabled: tiles.isMirrored ? area.contentX < area.last : area.contentX > area.first
                onClicked: hub.turn(-1)
            }
            PageButton {
                glyph: "chevron-right"
                text: qsTr("Next page")
                enabled: tiles.isMirrored ? area.contentX > area.first : area.contentX < area.last
                onClicked: hub.turn(1)
            }
        }
    }
    KeyboardScroller {
        id: area

        // A row that is at its beginning stays there when the margin changes with the window. In a mirrored row, the
        // visible tiles keep their distance from the beginning when tiles are added.
        readonly property real begin: tiles.isMirrored ? last : first
        property real beginBefore: 0
        onBeginChanged: {
            if (tiles.isMirrored ? contentX >= Math.min(begin, beginBefore) - 1 : contentX <= beginBefore)
                contentX = begin
            else if (tiles.isMirrored)
                contentX += begin - beginBefore
            beginBefore = begin
        }

        anchors { top: head.bottom; topMargin: hub.heading ? Theme.s3 : 0; left: parent.left; right: parent.right }
        height: tiles.height
        flickableDirection: Flickable.HorizontalFlick
        contentWidth: Math.max(tiles.width, width - 2 * hub.margin)
        leftMargin: hub.margin
        rightMargin: hub.margin
        clearance: hub.margin

        TileView {
            id: tiles
            x: isMirrored ? area.contentWidth - width : 0
            focus: true
            activeFocusOnTab: true
            isMirrored: LayoutMirroring.enabled
            tileWidth: Theme.posterWidth
            columnSpacing: Theme.narrow ? Theme.s3 : Theme.s4
            onFocusedTileMoved: tile => area.reveal(tile)      // what was just watched comes first now
            onItemClicked: item => hub.itemClicked(item)
            onPlayRequested: item => hub.playRequested(item)
            onMenuRequested: (item, tile, place) => hub.menuRequested(item, tile, place)
        }
    }
}
