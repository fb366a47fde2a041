import QtQuick
import Tavu.App

// Tiles that share the width exactly: as many columns as fit at nine tenths of their width, then
// stretched. Give each tile the width of "tile". What stands in "head" and "foot" scrolls with them.
GridView {
    id: grid

    property real tileWidth: Theme.posterWidth
    property real ratio: Theme.posterRatio
    property int lines: 2              // of text below a picture
    property int gap: Theme.narrow ? Theme.s3 : Theme.s4
    property Item head
    property Item foot
    readonly property int columns: Math.max(2, Math.floor((width + gap) / (tileWidth * 0.9 + gap)))
    readonly property real tile: cellWidth - gap

    function place(item: Item) {
        item.parent = contentItem
        item.width = Qt.binding(() => grid.width)
    }

    cellWidth: Math.floor((width + gap) / columns)
    cellHeight: tile / ratio + 22 * lines + (lines ? Theme.s3 : 0) + Theme.s5
    rightMargin: -gap
    topMargin: head ? head.height + Theme.s6 : 0
    bottomMargin: foot ? foot.height + Theme.s7 : Theme.s5
    boundsBehavior: Flickable.StopAtBounds
    activeFocusOnTab: true

    onHeadChanged: if (head) { place(head); head.y = Qt.binding(() => -head.height - Theme.s6) }
    onFootChanged: if (foot) { place(foot); foot.y = Qt.binding(() => grid.contentHeight) }
    onTopMarginChanged: if (contentY <= 0) contentY = originY - topMargin
}
