import QtQuick
import QtQuick.Templates
import Tavu.App

// The context menu of a text field.
ActionMenu {
    id: menu

    required property TextField field
    readonly property bool canCopy: field.selectedText !== "" && field.echoMode === TextInput.Normal

    Action { text: qsTr("Cut"); enabled: menu.canCopy && !menu.field.readOnly; onTriggered: menu.field.cut() }
    Action { text: qsTr("Copy"); enabled: menu.canCopy; onTriggered: menu.field.copy() }
    Action { text: qsTr("Paste"); enabled: menu.field.canPaste; onTriggered: menu.field.paste() }
    Action { text: qsTr("Select all"); enabled: menu.field.text !== ""; onTriggered: menu.field.selectAll() }
}
