pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The bar above a section: tabs for Discover and Browse, and buttons for filters, sort field, view type and play queue.
// When the buttons do not fit beside the tabs, they move to a second line, which scrolls.
Item {
    id: bar

    required property SectionPage page
    required property SectionPageDataSource dataSource
    readonly property bool isAtTabs: tabs.activeFocus
    readonly property bool hasTwoLines: tabs.visible && chips.visible && tabs.implicitWidth + row.width > width

    readonly property int line: Theme.control + Theme.s1       // with room for the focus ring

    implicitHeight: hasTwoLines ? 2 * line : tabs.visible || chips.visible ? line : 0

    Tabs {
        id: tabs

        property bool isReady: false
        Component.onCompleted: isReady = true

        anchors { left: parent.left; top: parent.top; topMargin: (bar.line - height) / 2 }
        visible: bar.dataSource.areHubsSupported
        labels: [qsTr("Discover"), qsTr("Browse")]
        currentIndex: bar.dataSource.isInBrowseMode ? 1 : 0
        onCurrentIndexChanged: if (isReady) bar.dataSource.isInBrowseMode = currentIndex === 1
    }
    KeyboardScroller {
        id: chips
        anchors { right: parent.right; bottom: parent.bottom }
        width: Math.min(row.width, parent.width)
        height: bar.line
        flickableDirection: Flickable.HorizontalFlick
        contentWidth: row.width
        visible: bar.dataSource.isInBrowseMode
        onLastChanged: if (LayoutMirroring.enabled) jumpTo(last)   // right-to-left text starts at that end

        Row {
            id: row
            anchors.verticalCenter: parent.verticalCenter
            leftPadding: Theme.pageMargin - Theme.s4
            rightPadding: leftPadding
            spacing: Theme.s1
            enabled: !bar.page.isZoomedOut

            FilterButton {
                filters: bar.dataSource.mediaFilters
                onOpened: button => bar.page.OpenFilters(button)
            }
            SortButton { filters: bar.dataSource.mediaFilters; visible: present !== null && bar.dataSource.canSort }
            Chip {
                id: viewType
                objectName: "viewType"
                flat: true
                glyph: Theme.narrow ? "" : "grid-3x2-gap"      // narrower, so that a part of the next button is visible
                endGlyph: "chevron-down"
                text: bar.dataSource.viewType
                visible: bar.dataSource.viewTypes.length > 1
                checked: bar.dataSource.isViewTypeButtonChecked
                onClicked: menu.open()

                ActionMenu {
                    id: menu
                    x: viewType.mirrored ? 0 : viewType.width - width
                    y: viewType.height + Theme.s1

                    // The number of items in the present view type.
                    InnerText {
                        enabled: false
                        leftPadding: Theme.s3
                        topPadding: Theme.s2
                        bottomPadding: Theme.s2
                        text: bar.dataSource.subtitle
                        font: Theme.badge
                        color: Theme.textFaint
                    }
                    Repeater {
                        model: bar.dataSource.viewTypes

                        MenuLine {
                            required property string modelData
                            text: modelData
                            chosen: modelData === bar.dataSource.viewType
                            onTriggered: bar.page.SelectViewType(modelData)
                        }
                    }
                }
            }
            Chip {
                objectName: "playQueue"
                flat: true
                glyph: "list-ol"
                endGlyph: "chevron-down"
                text: qsTr("Play queue")
                visible: bar.dataSource.canHavePlayQueue
                enabled: bar.dataSource.playQueue.isPlayQueueButtonVisible     // not hidden: the others would move
                onClicked: bar.dataSource.playQueue.OpenMenu(mapToItem(null, 0, 0, width, height))
            }
        }
    }
}
