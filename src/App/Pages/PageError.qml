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
        title: qsTr("This page can’t be shown")
        text: qsTr("Something is wrong with it. The log says more.")
        action: error.frame.canGoBack ? qsTr("Back") : ""
        onActionRequested: error.page.GoBack()
    }
}
