import QtQuick
import Tavu.App

Setting {
    id: setting

    required property SettingValue line

    title: line.title
    hint: line.hint
    enabled: line.isEnabled

    Select {
        id: select
        // The chosen one has room, unless the title needs it more.
        width: Math.min(setting.width * (Theme.narrow ? 0.5 : 0.6), Math.max(216, 56 + metrics.advanceWidth(displayText)))
        model: setting.line.choices
        currentIndex: setting.line.value
        onActivated: index => setting.line.value = index

        FontMetrics { id: metrics; font: select.font }
    }
}
