pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The sync pane of the status page: the total progress, and a row for each sync item.
FocusScope {
    id: pane

    required property StatusPage page
    required property SyncStatusPageDataSource dataSource
    readonly property bool isUsers: dataSource.isSignedIn && dataSource.isOwnerAccount

    component Head: ProgressHead {
        value: pane.dataSource.syncProgress
        isComplete: pane.dataSource.isComplete
        title: Texts.capitalised(pane.dataSource.subtitle)
        titleColor: pane.dataSource.isSyncing || pane.dataSource.isSubtitleHighlighted ? Theme.text : Theme.textSoft
        text: Texts.capitalised(pane.dataSource.storageFree)
        Accessible.role: Accessible.StaticText
    }

    SyncLines {
        id: list
        anchors.fill: parent
        focus: visible
        visible: pane.isUsers && pane.dataSource.items.count > 0
        clip: true
        model: pane.dataSource.items
        onItemClicked: item => pane.dataSource.Open(item)
        onMenuRequested: (item, tile, place) => pane.dataSource.OpenMenu(item, tile.mapToItem(null, place))

        head: Head {
            x: Theme.s2
            width: list.width - 2 * Theme.pageMargin
            Accessible.name: Texts.capitalised(pane.dataSource.summary)
        }
    }
    Head {                             // shows how a run has ended when there are no rows
        anchors {
            left: parent.left
            right: parent.right
            top: parent.top
            leftMargin: Theme.pageMargin
            rightMargin: Theme.pageMargin
            topMargin: Theme.s4
        }
        visible: pane.isUsers && notice.visible
        hasRing: false
        Accessible.name: title
    }
    PageMessage {
        id: notice
        anchors.centerIn: parent
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        focus: visible
        visible: !pane.dataSource.isSignedIn || pane.dataSource.showNoItemsNotice
        glyph: "download"
        title: !pane.dataSource.isSignedIn ? qsTr("Take your media with you")
             : !pane.dataSource.isOwnerAccount ? qsTr("Synced by %1").arg(pane.dataSource.syncCurrentUserName)
             : pane.dataSource.hasUnlistedContent ? qsTr("Your sync list is empty")
             : qsTr("Nothing synced yet")
        text: !pane.dataSource.isSignedIn
                ? SigningIn.Explain(qsTr("Sign in to sync movies, shows, music and photos to this device."))
            : !pane.dataSource.isOwnerAccount
                ? qsTr("Once %1 has deleted the synced media on this device, you can sync your own.")
                      .arg(pane.dataSource.syncCurrentUserName)
            : pane.dataSource.hasUnlistedContent
                ? qsTr("The media synced before stays on this device until you sync something else or delete it in the sync settings.")
            : qsTr("Choose “Sync” on a movie, season or album to watch or listen offline.")
        action: pane.dataSource.isSignedIn || !SigningIn.isPossible ? "" : qsTr("Sign in")
        onActionRequested: pane.dataSource.SignIn()
    }
}
