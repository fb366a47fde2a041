import QtQuick
import Tavu.App

// Stands in for a page with a list.
TileGrid {
    id: list

    required property PageBase page
    required property var dataSource
    readonly property PlayQueueableDataSource playQueue: dataSource.playQueue

    focus: true
    margin: Theme.pageMargin
    model: dataSource.items
    selectedItems: playQueue.selectedItems
    delegate: ItemTile {}
    onMenuRequested: (item, tile, place) => playQueue.OpenItemMenu(item, tile.mapToItem(null, place), true)
    head: Chip {
        glyph: "list-ol"
        text: "Play queue"
        endGlyph: "chevron-down"
        visible: list.playQueue.isPlayQueueButtonVisible
        onClicked: list.playQueue.OpenMenu(mapToItem(null, 0, 0, width, height))
    }
}
