import QtQuick.Dialogs
import Tavu.App

// Asks where to save the photo on show, in the way of the desktop.
FileDialog {
    id: dialog

    required property PhotoGalleryPage page
    readonly property url suggestion: page.SuggestedFile()
    readonly property string type: String(suggestion).match(/[^./]*$/)[0]

    fileMode: FileDialog.SaveFile
    acceptLabel: qsTr("Save")
    selectedFile: suggestion
    defaultSuffix: type
    nameFilters: [qsTr("Image (%1)").arg("*." + type)]
    onAccepted: page.Save(selectedFile)
}
