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
            tileWidth: {
                switch (item.kind) {
                case "mixed":
                case "episode": return Theme.sceneWidth
                case "album":
                case "playlist": return Theme.coverWidth
                default: return Theme.posterWidth
                }
            }
            delegate: ({ mixed: toContinue, episode: episode, album: album, playlist: playlist })[item.kind] ?? poster
            onMenuRequested: (item, tile, place) => menu.popup(tile, place)
        }
    }

    Component { id: toContinue; ContinueTile {} }
    Component { id: episode; ItemTile { ratio: Theme.sceneRatio; picture: item.art } }
    Component { id: album; ItemTile { ratio: 1 } }
    Component { id: playlist; PlaylistTile {} }
    Component { id: poster; ItemTile {} }

    ActionMenu {
        id: menu

        Action { text: "Play"; icon.name: "play-fill" }
        Action { text: "Mark as seen"; icon.name: "check-lg" }
    }
}
