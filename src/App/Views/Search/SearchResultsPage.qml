pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// All results of a search, with a tab for each kind. The counts in the tabs grow while servers answer.
FocusScope {
    id: results

    required property SearchResultsPage page
    required property SearchResultsDataSource dataSource
    readonly property bool isBusy: page.chrome.progressBar.isBusy

    Tabs {
        id: tabs
        anchors { left: parent.left; right: parent.right; top: parent.top; topMargin: Theme.s1 }
        currentIndex: results.dataSource.activeIndex
        onCurrentIndexChanged: results.dataSource.activeIndex = currentIndex

        Repeater {
            model: results.dataSource.categories
            TabPill { required property SearchCategory item; text: item.description }
        }
    }
    TileGrid {
        id: grid

        readonly property SearchCategory category: results.dataSource.activeCategory
        readonly property int type: category?.type ?? SearchCategory.Movies
        readonly property bool isPoster: type === SearchCategory.Movies || type === SearchCategory.Shows ||
            type === SearchCategory.Episodes
        readonly property bool isScene: type === SearchCategory.Clips
        readonly property real ratio: isPoster ? Theme.posterRatio : isScene ? Theme.sceneRatio : 1

        anchors { fill: parent; topMargin: Theme.control + Theme.s1 }
        focus: true
        clip: true
        topPadding: Theme.s4
        margin: Theme.pageMargin
        itemWidth: isPoster ? Theme.posterWidth : isScene ? Theme.sceneWidth : Theme.coverWidth
        model: category?.items ?? null
        delegate: ItemTile {
            ratio: grid.ratio
            person: grid.type === SearchCategory.People
            playing: PlayingMusic.isPlaying && PlayingMusic.IsFrom(item)
        }
        onItemClicked: item => results.page.Open(item)
        onPlayRequested: item => results.page.Play(item)
        onCategoryChanged: jumpTo(first)

        LoadingShapes { view: grid; isLoading: results.isBusy && !grid.category }
    }
    PageMessage {
        anchors.centerIn: grid
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        visible: title !== ""
        glyph: results.dataSource.hasFailed ? "exclamation-triangle" : "search"
        title: Texts.capitalised(results.dataSource.statusText)
        text: results.dataSource.hasFailed ? qsTr("Check your connection and try again.") : ""
        action: results.dataSource.hasFailed ? qsTr("Retry") : ""
        onActionRequested: results.page.OnRefreshPress()
    }
}
