pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The panel beside the page that shows the best matches while the user types, grouped by kind. An item that is in
// several libraries is a single entry with a count; a click on it opens a menu of these places.
SidePanel {
    id: panel

    readonly property QuickSearchFlyoutDataSource search: popup.dataSource as QuickSearchFlyoutDataSource

    // The first result takes the focus as soon as it is loaded, if the focus is in the panel but on no result. This
    // also happens when a new search removes the focused result.
    readonly property bool isEntryDue: search.hubs.count > 0 &&
        (results.focused === results || results.focused === parent)
    Timer { interval: 0; running: panel.isEntryDue; onTriggered: results.go(1, 0) }

    implicitWidth: 416
    busy: search.progressBar.isBusy
    tools: IconButton {
        id: preferences
        glyph: "sliders"
        text: qsTr("Search options")
        visible: panel.search.canSearchChannels
        onClicked: menu.open()

        ActionMenu {
            id: menu
            x: preferences.mirrored ? 0 : preferences.width - width
            y: preferences.height

            MenuLine {
                text: qsTr("Search channels")
                chosen: panel.search.includeChannels
                onTriggered: panel.search.includeChannels = !panel.search.includeChannels
            }
        }
    }

    RowsView {
        id: results
        anchors { left: parent.left; right: parent.right; top: parent.top; bottom: more.top; bottomMargin: Theme.s2 }
        focus: true
        clip: true
        margin: Theme.narrow ? Theme.s2 : Theme.s4
        bottomPadding: Theme.s3
        spacing: Theme.s3

        Repeater {
            model: panel.search.hubs

            FocusScope {
                id: hub
                required property QuickSearchHubDataSource item
                readonly property bool isPoster: item.shape === QuickSearchHubDataSource.Poster

                function enter(x: real, fromBelow: bool) { tiles.Enter(tiles.mapFromItem(null, x, 0).x, fromBelow) }

                width: results.width - 2 * results.margin
                implicitHeight: tiles.y + tiles.height

                PlainText {
                    id: heading
                    width: parent.width
                    leftPadding: Theme.s2
                    rightPadding: leftPadding
                    bottomPadding: Theme.s1
                    text: hub.item.title.toUpperCase()
                    font: Theme.badge
                    color: Theme.textFaint
                    horizontalAlignment: Text.AlignLeft
                    visible: text
                    Accessible.role: Accessible.Heading
                }
                TileView {
                    id: tiles
                    y: heading.visible ? heading.height : 0
                    width: parent.width
                    focus: true
                    activeFocusOnTab: true
                    model: hub.item.items
                    columns: 1
                    tileWidth: width
                    isMirrored: LayoutMirroring.enabled
                    delegate: ItemRow {
                        id: entry
                        required property QuickSearchHubItemDataSource item

                        title: item.title
                        subtitle: item.subtitle
                        picture: item.image
                        glyph: item.glyph
                        initials: item.initials
                        ratio: hub.isPoster ? Theme.posterRatio : 1
                        pictureHeight: hub.isPoster ? 64 : 48
                        round: hub.item.shape === QuickSearchHubDataSource.Person

                        Tag {
                            anchors.verticalCenter: parent?.verticalCenter
                            text: entry.item.itemCount
                            visible: entry.item.hasMultipleLocations
                        }
                    }
                    onItemClicked: item => {
                        if (item.hasMultipleLocations) places.show(item, TileAt(currentIndex))
                        else panel.search.Open(item)
                    }
                }
            }
        }
    }
    ActionMenu {
        id: places
        property var result: null

        function show(item: var, tile: Item) {
            result = item
            parent = tile
            x = tile.LayoutMirroring.enabled ? 0 : tile.width - width
            y = tile.height
            open()
        }

        choices: result?.locations ?? []
        textRole: "title"
        onChosen: place => panel.search.Open(places.result, place)
    }
    PageMessage {
        anchors.centerIn: results
        width: Math.min(implicitWidth, parent.width - 2 * Theme.s5)
        visible: panel.search.outcome === QuickSearchFlyoutDataSource.NoResults || hasFailed
        readonly property bool hasFailed: panel.search.outcome === QuickSearchFlyoutDataSource.Failure
        glyph: hasFailed ? "exclamation-triangle" : "search"
        title: panel.search.noResultsText
        text: hasFailed ? qsTr("It may be asleep, or this device may be offline.") : ""
    }
    ActionButton {
        id: more
        anchors {
            left: parent.left
            right: parent.right
            bottom: parent.bottom
            leftMargin: results.margin + Theme.s2
            rightMargin: anchors.leftMargin
            bottomMargin: Theme.s2
        }
        text: panel.search.viewMoreResultsButtonText
        onClicked: panel.search.ViewMoreResults()
    }
}
