import QtQuick
import QtQuick.Dialogs
import Tavu.App

// The settings of sync. The desktop asks for a folder.
PreferencesContent {
    id: content

    readonly property SyncPreferencesFlyoutDataSource sync: section as SyncPreferencesFlyoutDataSource

    function pickFolder() { folder.open() }

    Component.onCompleted: sync.folderWanted.connect(pickFolder)
    Component.onDestruction: {
        sync.folderWanted.disconnect(pickFolder)
        sync.OnFolderPicked("")        // nobody answers any more
    }
    OwnFileDialog { id: own; inWindow: content }
    Timer { interval: 0; running: folder.visible; onTriggered: own.paint() }
    FolderDialog {
        id: folder
        title: qsTr("Folder for synced media")
        onAccepted: content.sync.OnFolderPicked(selectedFolder)
        onRejected: content.sync.OnFolderPicked("")
    }
}
