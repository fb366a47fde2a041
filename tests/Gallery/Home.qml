pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Controls.Basic
import Gallery
import Tavu.App

// A page like the home page: rows of tiles below each other.
RowsView {
    id: page

    property Sample sample: null

    focus: true
    topPadding: Theme.s5
    bottomPadding: Theme.s7
    spacing: Theme.s6

    Repeater {
        model: page.sample?.rows

        HubRow {
            id: hub
            required property var item
            width: page.width
            heading: item.title
            model: item.items
            tileWidth: item.kind === "scene" ? Theme.sceneWidth : item.kind === "poster" ? Theme.posterWidth : Theme.coverWidth
            delegate: item.kind === "scene" ? scene : item.kind === "playlist" ? playlist : poster
            onMenuRequested: (item, tile, place) => menu.popup(tile, place)

            Component { id: scene; ContinueTile {} }
            Component { id: playlist; PlaylistTile {} }
            Component { id: poster; ItemTile { ratio: hub.item.kind === "cover" ? 1 : Theme.posterRatio } }
        }
    }

    ActionMenu {
        id: menu
        actions: [
            Action { text: "Play"; icon.name: "play-fill" },
            Action { text: "Mark as seen"; icon.name: "check-lg" } ]
    }
}
