import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Dialogs
import Tavu.App

// Asks where to save the photo on show, in the way of the desktop.
FileDialog {
    id: dialog

    required property PhotoGalleryPage page
    required property Item gallery
    readonly property Item focused: gallery.Window.activeFocusItem
    required property url suggestion
    readonly property string type: String(suggestion).match(/[^./]*$/)[0]

    fileMode: FileDialog.SaveFile
    acceptLabel: qsTr("Save")
    currentFolder: String(suggestion).replace(/[^/]*$/, "")
    selectedFile: suggestion
    defaultSuffix: type
    nameFilters: [qsTr("Image (%1)").arg("*." + type)]
    onAccepted: page.Save(selectedFile)

    // Where the desktop has no dialog for files, Qt's own opens in our window. The key does nothing there, and what was
    // typed counts only once its button is pressed.
    Shortcut {
        sequences: ["Return", "Enter"]
        context: Qt.ApplicationShortcut
        enabled: dialog.visible && !dialog.gallery.activeFocus && !(dialog.focused instanceof AbstractButton)
        onActivated: {
            const name = (dialog.focused as TextInput)?.text
            if (!name)
                return dialog.accept()
            dialog.page.Save(dialog.currentFolder + "/" + encodeURIComponent(name.includes(".") ? name : name + "." + dialog.type))
            dialog.close()
        }
    }
}
