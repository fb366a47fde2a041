pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Placeholders for a page that is still loading: grey shapes where its tiles or lines will be. They are one more row of
// the page, and take their layout from it:
//     LoadingShapes { view: page; isLoading: page.dataSource.isLoading }
Item {
    id: shapes

    required property RowsView view
    required property bool isLoading
    property real ratio: Theme.posterRatio             // of the pictures
    property bool isList: grid !== null && grid.columns === 1      // of lines with a small picture
    property bool isLate: false                        // true after a delay, since most pages load faster than that

    readonly property TileGrid grid: view as TileGrid  // null for a page of rows under headings
    readonly property bool isWindowSeen: Window.visibility !== Window.Hidden && Window.visibility !== Window.Minimized
    readonly property real margin: grid ? 0 : Theme.pageMargin
    readonly property real heading: grid ? 0 : 36 + Theme.s3
    readonly property real tileWidth: grid ? grid.tileWidth : Theme.posterWidth
    readonly property real columnStep: tileWidth + (Theme.narrow ? Theme.s3 : Theme.s4)
    readonly property rect picture: isList ? Qt.rect(Theme.s2, Theme.s2, 48, 48)
        : Qt.rect(0, 0, tileWidth, Math.round(tileWidth / ratio))
    readonly property point text: isList ? Qt.point(68, 16) : Qt.point(0, picture.height + Theme.s4)
    readonly property real tileHeight: isList ? 64 : picture.height + Theme.s3 + 2 * Math.ceil(line.height) + 2
    readonly property real rowStep: heading + tileHeight + (grid ? grid.rowSpacing : view.spacing)

    width: parent.width
    height: view.height - y - view.bottomPadding
    visible: isLoading && isLate
    transform: Scale { origin.x: shapes.width / 2; xScale: shapes.LayoutMirroring.enabled ? -1 : 1 }
    onIsLoadingChanged: isLate = false

    component Shape: Rectangle { height: 12; radius: Math.min(Theme.radius, height / 2); color: Theme.raised }

    Timer { interval: 150; running: shapes.isLoading; onTriggered: shapes.isLate = true }
    FontMetrics { id: line; font: Theme.label }

    // The animation rests for half of the time, so that nothing is drawn then.
    SequentialAnimation on opacity {
        running: shapes.visible && shapes.isWindowSeen && !Theme.reducedMotion
        loops: Animation.Infinite
        NumberAnimation { to: 0.5; duration: Theme.slow; easing.type: Theme.travel }
        NumberAnimation { to: 1; duration: Theme.slow; easing.type: Theme.travel }
        PauseAnimation { duration: 2 * Theme.slow }
    }

    Repeater {
        model: shapes.visible ? Math.ceil(shapes.height / shapes.rowStep) : 0

        Item {
            id: row
            required property int index
            x: shapes.margin
            y: index * shapes.rowStep

            Shape { y: 10; width: 200; height: 16; visible: shapes.heading > 0 }
            Repeater {
                model: Math.ceil((shapes.width - shapes.margin) / shapes.columnStep)

                Item {
                    id: tile
                    required property int index
                    readonly property real textWidth: shapes.isList ? 280 : shapes.tileWidth
                    x: index * shapes.columnStep
                    y: shapes.heading

                    Shape {
                        x: shapes.picture.x
                        y: shapes.picture.y
                        width: shapes.picture.width
                        height: shapes.picture.height
                    }
                    Shape {
                        x: shapes.text.x
                        y: shapes.text.y
                        width: tile.textWidth * (0.75 - (row.index + tile.index) % 3 * 0.1)
                    }
                    Shape { x: shapes.text.x; y: shapes.text.y + 20; width: tile.textWidth * 0.35 }
                }
            }
        }
    }
}
