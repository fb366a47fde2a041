import QtQuick
import Tavu.App

Setting {
    id: setting

    required property SettingValue line

    title: line.title
    hint: line.hint
    enabled: line.isEnabled

    Range { width: Math.min(216, setting.width / 2); to: 100; stepSize: 1; value: setting.line.value; onMoved: setting.line.value = value }
}
