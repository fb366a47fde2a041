import QtQuick
import Tavu.App

// Where the desktop has no dialogs for files, Qt's own open in our window.
QtObject {
    id: own

    required property Item inWindow            // whatever is there

    function find(isWanted: var, part = inWindow.Window.contentItem): Item {
        if (isWanted(part))
            return part
        for (let i = 0; i < part.children.length; ++i) {
            const found = find(isWanted, part.children[i])
            if (found)
                return found
        }
        return null
    }
    function paint() {
        const path = find(part => part.upButton !== undefined)
        if (!path) return
        path.background.color = Theme.raised                   // white, else, with white letters
        pathBar = path
        dialog = path.dialog
        dialog.modal = true                                    // or a press beside it, which closes it, does more there
        dialog.topMargin = Theme.titleBar                      // which lies above everything
        selectShownFolder()
    }
    property var pathBar: null

    // That for folders selects one of those in the folder that it shows, and marks another. Whoever marks none means the
    // one that he sees.
    property var dialog: null
    function selectShownFolder() {
        if (dialog.selectedFolder === undefined) return
        const list = find(part => part.objectName === "folderDialogListView") as ListView
        if (list) list.currentIndex = -1
        dialog.selectedFolder = dialog.currentFolder
    }
    readonly property Connections following: Connections {
        target: own.dialog
        ignoreUnknownSignals: true                             // of the one for files
        function onCurrentFolderChanged() { own.arrival.start() }
        function onSelectedFolderChanged() { if (String(own.dialog.selectedFolder) === "") own.selectShownFolder() }
    }
    readonly property Timer arrival: Timer {
        interval: 0
        onTriggered: {
            own.pathBar.textField.visible = false              // it may stay when a path was typed, and then Open rests
            own.pathBar.contentItem.visible = true
            own.selectShownFolder()
        }
    }
}
