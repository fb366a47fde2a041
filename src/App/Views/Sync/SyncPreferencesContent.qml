import QtQuick
import QtQuick.Dialogs
import Tavu.App

// The settings of sync. The desktop asks for a folder.
PreferencesContent {
    id: content

    readonly property SyncPreferencesFlyoutDataSource sync: section as SyncPreferencesFlyoutDataSource

    Component.onDestruction: sync.OnFolderPicked("")       // nobody answers any more

    Connections {
        target: content.sync
        function onFolderWanted() { folder.open() }
    }
    FolderDialog {
        id: folder
        title: qsTr("Folder for synced media")
        onAccepted: content.sync.OnFolderPicked(selectedFolder)
        onRejected: content.sync.OnFolderPicked("")
    }
}
