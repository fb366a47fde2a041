import QtQuick
import Tavu.App

// A text that is stored when the field loses the focus, as by Enter, and when the window closes.
Setting {
    id: setting

    required property SettingValue line
    readonly property bool isWindowOpen: Window.visibility !== Window.Hidden
    onIsWindowOpenChanged: if (!isWindowOpen && box.activeFocus) line.value = box.text

    title: line.title
    hint: line.hint
    enabled: line.isEnabled

    TextBox {
        id: box
        width: Math.min(216, setting.width / 2)
        implicitHeight: 40
        font: Theme.label
        isReplaced: true
        onEditingFinished: setting.line.value = text
        onAccepted: nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason)
        Keys.onEscapePressed: event => {       // undoes the change; without one, it closes the settings
            event.accepted = text !== setting.line.value
            text = setting.line.value
        }

        Binding on text { value: setting.line.value; when: !box.activeFocus; restoreMode: Binding.RestoreNone }
    }
}
