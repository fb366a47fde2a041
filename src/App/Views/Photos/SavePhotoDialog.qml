import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Dialogs
import Tavu.App

// Asks where to save the photo on show, in the way of the desktop.
FileDialog {
    id: dialog

    required property PhotoGalleryPage page
    required property Item gallery
    required property url suggestion
    readonly property string type: String(suggestion).match(/[^./]*$/)[0]

    // Qt's own dialog replaces files without a question, and Return does nothing in its field for the name, or takes the
    // first folder in the list for the name.
    property Item nameField: null
    readonly property OwnFileDialog own: OwnFileDialog { inWindow: dialog.gallery }
    function adopt() {
        nameField = own.find(part => part.objectName === "fileNameTextField")
        nameField?.forceActiveFocus(Qt.PopupFocusReason)
        own.paint()
    }
    Timer { interval: 0; running: true; onTriggered: dialog.adopt() }

    fileMode: FileDialog.SaveFile
    acceptLabel: qsTr("Save")
    currentFolder: String(suggestion).replace(/[^/]*$/, "")
    selectedFile: suggestion
    defaultSuffix: type
    nameFilters: [qsTr("Image (%1)").arg("*." + type)]
    onAccepted: nameField ? page.AskAndSave(selectedFile) : page.Save(selectedFile)

    Shortcut {
        sequences: ["Return", "Enter"]
        context: Qt.ApplicationShortcut
        enabled: dialog.visible && (dialog.nameField?.activeFocus ?? false)
        onActivated: {
            const name = (dialog.nameField as TextField).text
            if (!name)
                return
            dialog.page.AskAndSave(dialog.currentFolder + "/" + encodeURIComponent(name.includes(".") ? name : name + "." + dialog.type))
            dialog.close()
        }
    }
}
