import QtQuick
import Tavu.App

// The common part of the pages for online content: a grid of tiles, or a message that says why it is empty.
FocusScope {
    id: list

    required property var page
    required property OnlinePageDataSource dataSource
    property alias delegate: grid.delegate
    property string emptyGlyph
    property string emptyText                      // says how items get into the list
    property string errorText: qsTr("Check your connection and try again.")
    readonly property ModelessMessageDataSource message: dataSource.modelessMessage
    readonly property bool isEmpty: !grid.model?.count

    MessageBar {
        id: bar
        anchors { left: parent.left; right: parent.right; leftMargin: Theme.pageMargin; rightMargin: Theme.pageMargin }
        message: list.isEmpty ? null : list.message
    }
    TileGrid {
        id: grid
        anchors { fill: parent; topMargin: bar.visible ? bar.height + Theme.s2 : 0 }
        focus: true
        clip: bar.visible
        topPadding: Theme.s3
        margin: Theme.pageMargin
        itemWidth: Theme.sceneWidth
        model: list.dataSource.items
        onItemClicked: item => list.dataSource.Open(item)

        LoadingShapes {
            view: grid
            ratio: Theme.sceneRatio
            isLoading: list.page.chrome.progressBar.isBusy && list.isEmpty
        }
    }
    PageMessage {
        readonly property bool isError: list.message?.isError ?? false

        anchors.centerIn: parent
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        visible: list.isEmpty && list.message !== null
        glyph: isError ? "exclamation-triangle" : list.emptyGlyph
        title: list.message?.message ?? ""
        text: isError ? list.errorText
            : list.dataSource.isFiltered ? qsTr("Some items may be hidden by the filter.")
            : list.emptyText
        action: isError ? qsTr("Retry") : ""
        onActionRequested: list.page.OnRefreshPress()
    }
}
