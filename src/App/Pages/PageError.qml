import QtQuick
import Tavu.App

// Replaces a page whose QML items could not be created, so that the user can go back.
FocusScope {
    id: error

    required property PageBase page
    required property PageFrame frame

    focus: true

    PageMessage {
        anchors.centerIn: parent
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        focus: true
        glyph: "exclamation-triangle"
        title: qsTr("This page can’t be displayed")
        text: qsTr("Something went wrong. See the log for details.")
        action: error.frame.canGoBack ? qsTr("Back") : ""
        onActionRequested: error.page.GoBack()
    }
}
