import QtQuick
import QtQuick.Controls.Basic
import Gallery
import Tavu.App

// All items of a library. "Select" in a tile's menu begins a selection of several tiles.
TileGrid {
    id: page

    property Sample sample: null

    focus: true
    topPadding: Theme.s5
    margin: Theme.pageMargin
    model: sample?.films ?? null
    selectedItems: sample?.selectedItems ?? null
    delegate: ItemTile {}
    onMenuRequested: (item, tile, place) => {
        select.item = item
        menu.popup(tile, place)
    }

    ActionMenu {
        id: menu

        Action { text: "Play"; icon.name: "play-fill" }
        Action {
            id: select
            property var item
            text: "Select"
            icon.name: "check-lg"
            onTriggered: page.selectedItems.Select(item)
        }
    }
}
