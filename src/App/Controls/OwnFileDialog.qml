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
        folder.target = path.dialog
    }

    // It marks the first folder in the one that it shows. Of an empty one, Open would do nothing.
    readonly property Connections folder: Connections {
        target: null
        ignoreUnknownSignals: true
        function onCurrentFolderChanged() {
            if (target.selectedFolder == "") target.selectedFolder = target.currentFolder
        }
    }
}
