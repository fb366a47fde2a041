import QtQuick
import Tavu.App

Setting {
    id: setting

    required property SettingButton line

    title: line.title
    hint: line.hint
    enabled: line.isEnabled

    ActionButton { text: setting.line.label; enabled: !setting.line.isBusy; onClicked: setting.line.Press() }
    BusyLine {
        parent: setting
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
        running: setting.line.isBusy
    }
}
