import QtQuick
import Tavu.App

// A part of a TileGrid: tiles under a heading, or without one.
FocusScope {
    id: group

    required property var grid         // the TileGrid
    property string title
    property alias model: tiles.model
    readonly property alias tiles: tiles

    readonly property int gap: grid.columnSpacing
    readonly property int fitting: Math.max(1, Math.floor((width + gap) / (grid.itemWidth * 0.9 + gap)))
    readonly property int columns: grid.columns > 0 ? grid.columns : fitting
    readonly property bool isList: grid.columns === 1          // its heading is as small as the lines
    readonly property bool hasButton: title && grid.hasClickableGroupHeaders

    signal headerClicked

    function enter(x: real, fromBelow: bool) {
        if (hasButton && !fromBelow)
            header.forceActiveFocus(Qt.OtherFocusReason)
        else
            tiles.Enter(tiles.mapFromItem(null, x, 0).x, fromBelow)
    }

    function takeKeyboard() { tiles.EnterInSight() }

    // The distance of a tile from the top of the whole grid.
    function topOf(index: int): real { return tiles.mapToItem(grid.contentItem, 0, tiles.TopOf(index)).y }

    implicitHeight: tiles.y + tiles.height
    visible: model !== null && model.count > 0
    Keys.onUpPressed: event => {
        event.accepted = hasButton && tiles.activeFocus
        if (event.accepted)
            header.forceActiveFocus(Qt.OtherFocusReason)
    }
    Keys.onDownPressed: event => {
        event.accepted = header.activeFocus
        if (event.accepted)
            tiles.Enter(tiles.isMirrored ? tiles.width : 0, false)
    }

    ActionButton {
        id: header
        anchors.left: parent.left
        implicitHeight: group.isList ? 28 : Theme.control
        leftPadding: group.isList ? Theme.s4 : 0
        rightPadding: 0
        flat: true
        font: group.isList ? Theme.label : Theme.title
        foreground: group.isList ? Theme.textSoft : Theme.text
        text: group.title
        enabled: group.hasButton
        opacity: 1
        visible: group.title
        Accessible.role: group.hasButton ? Accessible.Button : Accessible.Heading
        onClicked: group.headerClicked()
    }
    TileView {
        id: tiles
        y: header.visible ? header.height + (group.isList ? Theme.s1 : Theme.s2) : 0
        width: parent.width
        focus: true
        activeFocusOnTab: true
        isMirrored: LayoutMirroring.enabled
        delegate: group.grid.delegate
        selectedItems: group.grid.selectedItems
        oddItemBackground: group.grid.oddItemBackground
        evenItemBackground: group.grid.evenItemBackground
        columns: group.columns
        columnSpacing: group.gap
        rowSpacing: group.grid.rowSpacing
        tileWidth: Math.floor((group.width + group.gap) / group.columns) - group.gap
        Keys.onPressed: event => {
            const isEnd = event.key === Qt.Key_End
            event.accepted = (isEnd || event.key === Qt.Key_Home) && !(event.modifiers & ~Qt.KeypadModifier)
                && group.grid.goToOuterGroup(group, isEnd)
        }
        onRangeRequested: group.grid.extendRange(group)
        onItemClicked: item => group.grid.itemClicked(item)
        onPlayRequested: item => group.grid.playRequested(item)
        onMenuRequested: (item, tile, place) => group.grid.menuRequested(item, tile, place)
    }
}
