import QtQuick
import Tavu.App

// Adapts Qt's own file dialogs, which open in our window when the desktop offers none.
QtObject {
    id: own

    required property Item inWindow            // any item of that window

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
        path.background.color = Theme.raised                   // by default white, behind white letters
        pathBar = path
        dialog = path.dialog
        dialog.modal = true                                    // else a press outside would also reach the page
        dialog.topMargin = Theme.titleBar                      // the title bar lies above the dialog
        selectShownFolder()
    }
    property var pathBar: null

    // Qt's folder dialog preselects one of the subfolders and highlights another. A user who has highlighted none means
    // the folder that the dialog shows.
    property var dialog: null
    function selectShownFolder() {
        if (dialog.selectedFolder === undefined) return
        const list = find(part => part.objectName === "folderDialogListView") as ListView
        if (list) list.currentIndex = -1
        dialog.selectedFolder = dialog.currentFolder
    }
    readonly property Connections following: Connections {
        target: own.dialog
        ignoreUnknownSignals: true                             // the dialog for files lacks these signals
        function onCurrentFolderChanged() { own.arrival.start() }
        function onSelectedFolderChanged() { if (String(own.dialog.selectedFolder) === "") own.selectShownFolder() }
    }
    readonly property Timer arrival: Timer {
        interval: 0
        onTriggered: {
            own.pathBar.textField.visible = false              // if it stays after typing, Open does nothing
            own.pathBar.contentItem.visible = true
            own.selectShownFolder()
        }
    }
}
