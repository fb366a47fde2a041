import QtQuick
import Tavu.App

// Shown in the middle of a page whose data could not be loaded, once the user has closed the error dialog.
PageMessage {
    required property PageBase page

    anchors.centerIn: parent
    width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
    glyph: "exclamation-triangle"
    title: qsTr("Can’t load this right now")
    text: qsTr("The server didn’t respond properly. It may be asleep, or this device may be offline.")
    action: qsTr("Retry")
    onActionRequested: page.OnRefreshPress()
}
