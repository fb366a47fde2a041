pragma ComponentBehavior: Bound
import QtQuick
import Gallery
import Tavu.App

// What pages show before their items are there: rows under headings, a list, a grid of films, and one of albums.
Grid {
    id: page

    component Wall: TileGrid {
        id: grid
        property alias ratio: shapes.ratio
        width: page.width / 2
        height: page.height / 2
        clip: true
        topPadding: Theme.s5
        margin: Theme.pageMargin
        LoadingShapes { id: shapes; view: grid; isLoading: true }
    }

    columns: 2

    RowsView {
        id: rows
        width: page.width / 2
        height: page.height / 2
        clip: true
        topPadding: Theme.s5
        spacing: Theme.s6
        LoadingShapes { view: rows; isLoading: true }
    }
    Wall { columns: 1; rowSpacing: 0 }
    Wall {}
    Wall { itemWidth: Theme.coverWidth; ratio: 1 }
}
