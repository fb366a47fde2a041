pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// A section of a library: the server's hubs under Discover, the list of all items under Browse.
FocusScope {
    id: section

    required property SectionPage page
    required property SectionPageDataSource dataSource
    readonly property bool isBusy: page.chrome.progressBar.isBusy
    readonly property bool showsFailure: true      // one tab may have loaded
    readonly property bool isBlank: dataSource.isInBrowseMode ? !grid.model?.count : !dataSource.hubs.count

    // The visible side takes the focus, except when the user is choosing the tab with the arrow keys.
    readonly property Item side: dataSource.isInBrowseMode ? grid : discover
    onSideChanged: if (!bar.isAtTabs || !Theme.keyboardInUse) side.focus = true
    Keys.onPressed: event => {                     // also from the tab that was pressed to get to the list
        event.accepted = dataSource.isInBrowseMode && event.matches(StandardKey.SelectAll)
        if (event.accepted) grid.selectAll()
    }

    SectionBar {
        id: bar
        anchors { left: parent.left; right: parent.right; top: parent.top }
        page: section.page
        dataSource: section.dataSource
    }
    RowsView {
        id: discover
        anchors { left: parent.left; right: parent.right; top: bar.bottom; bottom: parent.bottom }
        visible: !section.dataSource.isInBrowseMode
        clip: true
        topPadding: Theme.s4
        bottomPadding: Theme.s7
        spacing: Theme.narrow ? Theme.s5 : Theme.s6

        Repeater {
            model: section.dataSource.hubs

            ItemHubRow {
                width: discover.width
                onItemClicked: item => section.page.OpenFromHub(item)
                onPlayRequested: item => section.page.Play(item)
                onMenuRequested: (item, tile, place) =>
                    section.dataSource.playQueue.OpenItemMenu(item, tile.mapToItem(null, place))
            }
        }
        LoadingShapes { view: discover; isLoading: section.isBusy && section.isBlank }
    }
    TileGrid {
        id: grid

        readonly property int shape: section.dataSource.tileShape
        readonly property real ratio: shape === SectionPageDataSource.Cover ? 1
            : shape === SectionPageDataSource.Scene ? Theme.sceneRatio
            : Theme.posterRatio
        readonly property int lines: section.dataSource.tileLines

        anchors { fill: discover }
        visible: section.dataSource.isInBrowseMode
        enabled: !section.page.isZoomedOut
        opacity: enabled ? 1 : 0.12
        clip: true
        topPadding: Theme.s4
        margin: Theme.pageMargin
        itemWidth: shape === SectionPageDataSource.Cover ? Theme.coverWidth
            : shape === SectionPageDataSource.Scene ? Theme.sceneWidth
            : Theme.posterWidth
        model: section.dataSource.items
        delegate: ItemTile {
            ratio: grid.ratio
            lines: grid.lines
            playing: PlayingMusic.isPlaying && PlayingMusic.IsFrom(item)
        }
        onItemClicked: item => section.page.Open(item)
        onPlayRequested: item => section.page.Play(item)
        selectedItems: section.dataSource.playQueue.selectedItems
        onMenuRequested: (item, tile, place) =>
            section.dataSource.playQueue.OpenItemMenu(item, tile.mapToItem(null, place), true)

        LoadingShapes { view: grid; ratio: grid.ratio; isLoading: section.isBusy && section.isBlank }

        Behavior on opacity { NumberAnimation { duration: Theme.calm; easing.type: Theme.arrive } }
    }
    LoadFailure {
        id: failure
        anchors.centerIn: discover
        page: section.page
        visible: !section.isBusy &&
            (section.dataSource.hasFailed || section.dataSource.hasLoadFailed && section.isBlank)
    }
    PageMessage {
        readonly property bool isBrowsing: section.dataSource.isInBrowseMode
        readonly property bool isFiltered: isBrowsing && section.dataSource.mediaFilters.hasEnabledFilters

        anchors.centerIn: discover
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        visible: !section.isBusy && !failure.visible && section.dataSource.isEmpty
        glyph: section.dataSource.glyph
        title: isFiltered ? qsTr("Nothing matches the filters") : qsTr("Nothing here yet")
        text: isFiltered ? ""
            : isBrowsing ? section.dataSource.emptyText
            : qsTr("New items in this library and what you’re watching appear here.")
        action: isBrowsing ? "" : qsTr("Browse")
        onActionRequested: section.dataSource.isInBrowseMode = true
    }
    ActionButton {
        id: zoom
        anchors { right: parent.right; rightMargin: Theme.pageMargin; bottom: parent.bottom; bottomMargin: Theme.s4 }
        text: qsTr("A – Z")
        visible: grid.visible && grid.enabled && section.dataSource.letters.length > 0
        background: Card {
            radius: height / 2
            StateLayer { control: zoom; radius: parent.radius }
        }
        onClicked: section.page.isZoomedOut = true
    }
    SectionLetters {
        anchors.fill: discover
        visible: section.page.isZoomedOut
        letters: section.dataSource.letters
        onVisibleChanged: {
            if (visible) takeKeyboard(section.dataSource.GetPlace(grid.indexInSight()))
            else grid.takeKeyboard()
        }
        onChosen: place => section.page.GoToLetter(place)
        onDismissed: section.page.isZoomedOut = false
    }
    Connections {
        target: section.page
        function onScrollToRowRequested(row: int): void {
            grid.showRow(row)
            grid.currentTile()?.forceActiveFocus(Qt.OtherFocusReason)   // the focus may still be on the tab
        }
    }
    // A new list is shown from its beginning.
    Connections {
        target: section.dataSource
        function onItemsChanged(): void { grid.jumpTo(grid.first) }
    }
}
