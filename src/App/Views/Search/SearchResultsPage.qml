pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// All results of a search, by kind; the counts grow while servers answer.
FocusScope {
    id: results

    required property SearchResultsPage page
    required property SearchResultsDataSource dataSource
    readonly property bool isBusy: page.wishes.progressBar.isBusy

    Tabs {
        id: tabs
        anchors { left: parent.left; right: parent.right; top: parent.top }
        currentIndex: results.dataSource.activeIndex
        onCurrentIndexChanged: results.dataSource.activeIndex = currentIndex

        Repeater {
            model: results.dataSource.categories
            TabPill { required property SearchCategory item; text: item.description }
        }
    }
    TileGrid {
        id: wall

        readonly property SearchCategory category: results.dataSource.activeCategory
        readonly property int type: category?.type ?? SearchCategory.Movies
        readonly property bool isCover: type === SearchCategory.Artists || type === SearchCategory.Albums || type === SearchCategory.Tracks
        readonly property bool isScene: type === SearchCategory.Clips
        readonly property real ratio: isCover ? 1 : isScene ? Theme.sceneRatio : Theme.posterRatio

        anchors { left: parent.left; right: parent.right; top: tabs.bottom; bottom: parent.bottom }
        focus: true
        clip: true
        topPadding: Theme.s3
        margin: Theme.pageMargin
        itemWidth: isCover ? Theme.coverWidth : isScene ? Theme.sceneWidth : Theme.posterWidth
        model: category?.items ?? null
        delegate: ItemTile { ratio: wall.ratio }
        onItemClicked: item => results.page.Open(item)
        onCategoryChanged: jumpTo(first)

        LoadingShapes { view: wall; isLoading: results.isBusy && !wall.category }
    }
    PageMessage {
        anchors.centerIn: wall
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        visible: title !== ""
        glyph: results.dataSource.hasNoAnswer ? "exclamation-triangle" : "search"
        title: Texts.capitalised(results.dataSource.statusText)
        text: results.dataSource.hasNoAnswer ? qsTr("They may be asleep, or this device is offline.") : ""
        action: results.dataSource.hasNoAnswer ? qsTr("Retry") : ""
        onActionRequested: results.page.OnRefreshPress()
    }
}
