import QtQuick
import Tavu.App

// Everything in one section, as a wall.
TileGrid {
    required property var page
    required property SectionPageDataSource dataSource

    focus: true
    topPadding: Theme.s3
    leftMargin: Theme.pageMargin
    rightMargin: Theme.pageMargin
    model: dataSource.items
    delegate: ItemTile {}
    onItemClicked: item => page.Open(item)
}
