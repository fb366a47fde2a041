import QtQuick
import QtQuick.Dialogs
import Tavu.App

// The sync settings. The desktop's own dialog asks for a folder.
PreferencesContent {
    id: content

    readonly property SyncPreferencesFlyoutDataSource sync: section as SyncPreferencesFlyoutDataSource

    function pickFolder() { folder.open() }

    Component.onCompleted: sync.folderWanted.connect(pickFolder)
    Component.onDestruction: {
        sync.folderWanted.disconnect(pickFolder)
        sync.OnFolderPicked("")        // the dialog is gone, so the user picks no folder
    }
    PlainText {
        width: parent.width
        text: qsTr("Restricted users can’t change these settings.")
        font: Theme.body
        color: Theme.textSoft
        wrapMode: Text.Wrap
        horizontalAlignment: Text.AlignLeft
        visible: !content.sync.isProtectedPreferenceEnabled
    }
    OwnFileDialog { id: own; inWindow: content }
    Timer { interval: 0; running: folder.visible; onTriggered: own.paint() }
    FolderDialog {
        id: folder
        title: qsTr("Choose a folder for synced media")
        onAccepted: content.sync.OnFolderPicked(selectedFolder)
        onRejected: content.sync.OnFolderPicked("")
    }
}
