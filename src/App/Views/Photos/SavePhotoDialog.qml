import QtQuick
import QtQuick.Templates
import QtQuick.Dialogs
import QtQuick.Layouts      // qmllint disable unused-imports
import Tavu.App

// Asks where to save the photo on show, in the way of the desktop.
FileDialog {
    id: dialog

    required property PhotoGalleryPage page
    required property Item gallery
    required property url suggestion
    readonly property string suggestedName: decodeURIComponent(String(suggestion).match(/[^/]*$/)[0])
    readonly property string type: suggestedName.match(/[^.]*$/)[0]

    // Qt's own dialog replaces files without a question, and Return does nothing in its field for the name, or takes the
    // first folder in the list for the name. After a name was typed, "selectedFile" is no address of a file.
    property TextField nameField: null
    property ListView list: null
    property string typedName
    readonly property OwnFileDialog own: OwnFileDialog { inWindow: dialog.gallery }
    function adopt() {
        nameField = own.find(part => part.objectName === "fileNameTextField") as TextField
        list = own.find(part => part.objectName === "fileDialogListView") as ListView
        own.paint()
        if (!nameField) return
        nameField.Layout.columnSpan = 2                                // above the buttons, too, which need the width
        nameField.Layout.rightMargin = 20
        takeKeyboard()
    }
    // What is typed replaces the suggestion, but not its ending.
    function takeKeyboard() {
        nameField.forceActiveFocus(Qt.PopupFocusReason)
        if (nameField.text === suggestedName) nameField.select(0, suggestedName.length - type.length - 1)
    }
    // Another folder empties the field, or writes the name of a folder there.
    onCurrentFolderChanged: {
        if (!nameField)
            return
        reading.enabled = true
        arrival.restart()
    }
    Timer {
        id: arrival
        interval: 0
        onTriggered: {
            dialog.nameField.clear()
            dialog.nameField.insert(0, dialog.typedName)
            dialog.nameField.editingFinished()
            dialog.takeKeyboard()
        }
    }
    function saveAsTyped() {
        const name = typedName.includes(".") ? typedName : typedName + "." + type
        page.AskAndSave(currentFolder + "/" + encodeURIComponent(name))
    }
    Connections {
        target: dialog.nameField
        function onTextEdited() { dialog.typedName = dialog.nameField.text }
        function onActiveFocusChanged() { if (dialog.nameField.activeFocus) dialog.typedName = dialog.nameField.text || dialog.typedName }
    }
    Connections {
        id: reading
        target: dialog.list
        function onCountChanged() {                                    // once it is read, it takes the keyboard
            if (!dialog.list.count)
                return
            enabled = false
            arrival.restart()
        }
    }
    Timer { interval: 0; running: true; onTriggered: dialog.adopt() }

    fileMode: FileDialog.SaveFile
    acceptLabel: qsTr("Save")
    currentFolder: String(suggestion).replace(/[^/]*$/, "")
    selectedFile: suggestion
    defaultSuffix: type
    nameFilters: [qsTr("Image (%1)").arg("*." + type)]
    onAccepted: {
        if (!nameField) page.Save(selectedFile)
        else if (String(selectedFile).startsWith("file:")) page.AskAndSave(selectedFile)
        else saveAsTyped()
    }

    Shortcut {
        sequences: ["Return", "Enter"]
        context: Qt.ApplicationShortcut
        enabled: dialog.visible && (dialog.nameField?.activeFocus ?? false)
        onActivated: {
            if (!dialog.typedName)
                return
            dialog.saveAsTyped()
            dialog.close()
        }
    }
}
