import QtQuick
import Tavu.App

Setting {
    id: setting

    required property SettingValue line

    title: line.title
    hint: line.hint
    enabled: line.isEnabled

    Toggle { checked: setting.line.value; onToggled: setting.line.value = checked }
}
