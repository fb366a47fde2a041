import QtQuick
import QtQuick.Templates
import QtQuick.Dialogs
import QtQuick.Layouts      // qmllint disable unused-imports
import Tavu.App

// Asks where to save the photo on show, with the file dialog of the desktop where there is one.
FileDialog {
    id: dialog

    required property PhotoGalleryPage page
    required property Item gallery
    required property url suggestion
    readonly property string suggestedName: decodeURIComponent(String(suggestion).match(/[^/]*$/)[0])
    readonly property string type: suggestedName.match(/[^.]*$/)[0]

    // Without such a dialog Qt shows its own, whose faults are mended here. It replaces files without a question.
    // Return in the field for the name does nothing, or takes the first folder in the list as the name. The field also
    // shows folders, and parts of them, so the name is kept here.
    property TextField nameField: null
    property ListView list: null
    property string typedName: suggestedName
    readonly property OwnFileDialog own: OwnFileDialog { inWindow: dialog.gallery }
    function adopt() {
        nameField = own.find(part => part.objectName === "fileNameTextField") as TextField
        list = own.find(part => part.objectName === "fileDialogListView") as ListView
        own.paint()
        if (!nameField) return
        nameField.text = Qt.binding(() => typedName)
        nameField.Accessible.name = qsTr("File name")
        takeKeyboard()
        // The fields for name and filter are too narrow beside the buttons, so the buttons move below them.
        const filter = own.find(part => part instanceof ComboBox, nameField.parent)
        const buttons = own.find(part => part instanceof DialogButtonBox, nameField.parent)
        if (!filter || !buttons) return
        nameField.Layout.columnSpan = filter.Layout.columnSpan = 2
        nameField.Layout.rightMargin = filter.Layout.rightMargin = 20
        buttons.Layout.row = 2
        buttons.Layout.column = 0
        buttons.Layout.columnSpan = 3
        buttons.Layout.alignment = Qt.AlignRight
    }
    // Selects the suggested name without its extension, so that typing replaces only that.
    function takeKeyboard() {
        nameField.forceActiveFocus(Qt.PopupFocusReason)
        if (typedName === suggestedName) nameField.select(0, suggestedName.length - type.length - 1)
    }
    onSelectedFileChanged: {
        const line = list?.currentItem
        if (line && !line.fileIsDir && String(line.fileUrl) === String(selectedFile)) typedName = line.fileName
    }
    // After a change of the folder the list has the focus, and Save is disabled until the field for the name has
    // reported `editingFinished`.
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
            dialog.nameField.editingFinished()
            dialog.takeKeyboard()
        }
    }
    Connections {
        target: dialog.nameField
        function onTextEdited() { dialog.typedName = dialog.nameField.text }
    }
    Connections {
        id: reading
        target: dialog.list
        function onCountChanged() {                            // once the folder is read, the list takes the focus
            if (!dialog.list.count)
                return
            enabled = false
            arrival.restart()
        }
    }
    Timer { interval: 0; running: true; onTriggered: dialog.adopt() }
    Component.onDestruction: close()   // when something else plays, for example by a link

    fileMode: FileDialog.SaveFile
    acceptLabel: qsTr("Save")
    currentFolder: String(suggestion).replace(/[^/]*$/, "")
    selectedFile: suggestion
    defaultSuffix: type
    nameFilters: [qsTr("Image (%1)").arg("*." + type)]
    onAccepted: {
        if (nameField) page.AskAndSave(currentFolder, typedName || suggestedName)
        else page.Save(selectedFile)
    }

    Shortcut {
        sequences: ["Return", "Enter"]
        context: Qt.ApplicationShortcut
        enabled: dialog.visible && (dialog.nameField?.activeFocus ?? false)
        onActivated: dialog.accept()
    }
}
