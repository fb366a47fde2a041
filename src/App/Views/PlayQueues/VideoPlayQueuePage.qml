import QtQuick
import Tavu.App

// The play queue as a page.
RowsView {
    id: view

    required property VideoPlayQueuePage page
    required property PlayQueuePageDataSource dataSource
    readonly property bool isEmpty: dataSource.isDataLoaded && !dataSource.items.count

    focus: true
    topPadding: Theme.s3
    bottomPadding: Theme.s5
    margin: Theme.narrow ? Theme.s2 : Theme.pageMargin - Theme.s2      // aligns the pictures with the heading

    PlayQueueLines { width: Math.min(parent.width, 720); list: view.dataSource; focus: true; visible: !view.isEmpty }
    Item {
        width: parent.width
        height: 0.6 * view.height
        visible: view.isEmpty

        PageMessage {
            anchors.centerIn: parent
            width: Math.min(implicitWidth, parent.width)
            glyph: "list-ol"
            title: qsTr("Nothing is queued")
            text: qsTr("Play something, then add more from the item menus in your libraries.")
        }
    }
}
