pragma ComponentBehavior: Bound
import QtQuick
import Gallery
import Tavu.App

// A page like the home page: rows of tiles below each other.
RowsView {
    id: page

    property Sample sample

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
            tileWidth: item.kind === "scene" ? Theme.sceneWidth : item.kind === "cover" ? Theme.coverWidth : Theme.posterWidth
            delegate: item.kind === "scene" ? scene : poster

            Component { id: scene; ContinueTile {} }
            Component { id: poster; ItemTile { ratio: hub.item.kind === "cover" ? 1 : Theme.posterRatio } }
        }
    }
}
