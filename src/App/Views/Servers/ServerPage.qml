pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Every address of one server. The commands for a line stand beside the page's own while it is chosen.
TileGrid {
    id: list

    required property ServerPage page
    required property ServerPageDataSource dataSource

    focus: true
    topPadding: Theme.s2
    margin: Theme.pageMargin - Theme.s2        // the symbols stand below the heading
    columns: 1
    rowSpacing: Theme.s1
    model: dataSource.items
    onItemClicked: item => page.rowCommands.Choose(item)

    delegate: ItemRow {
        id: row

        required property ConnectionItemData item

        glyph: "plug"
        title: item.title
        titleColor: item.isActive ? Theme.accent : Theme.text
        subtitle: item.subtitle
        current: item === list.page.rowCommands.row

        PlainText {
            anchors.verticalCenter: parent?.verticalCenter
            rightPadding: Theme.s3
            text: row.item.description
            visible: text
            font: Theme.label
            color: Theme.accent
        }
    }
}
