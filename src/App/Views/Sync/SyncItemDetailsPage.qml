pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// All media of one sync item, with their progress.
FocusScope {
    id: details

    required property SyncItemDetailsPage page
    required property SyncItemDetailsPageDataSource dataSource

    SyncLines {
        id: list
        anchors.fill: parent
        focus: true
        clip: true
        model: details.dataSource.items
        onItemClicked: item => details.page.Open(item)

        head: ProgressHead {
            x: Theme.s2
            width: list.width - 2 * Theme.pageMargin
            value: details.dataSource.syncItemProgress
            isComplete: details.dataSource.isComplete
            hasRing: details.dataSource.items.count > 0
            title: Texts.capitalised(details.dataSource.status)
            text: Texts.capitalised(details.dataSource.subtitle)
            hint: details.dataSource.errorText
        }

        LoadingShapes {
            view: list
            isLoading: details.page.chrome.progressBar.isBusy && !details.dataSource.items.count
        }
    }
}
