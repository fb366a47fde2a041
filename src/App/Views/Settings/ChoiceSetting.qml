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
        // Wide enough for the selected choice, unless the title needs the room.
        width: Math.min(setting.width * (Theme.narrow ? 0.5 : 0.6),
            Math.max(216, 56 + metrics.advanceWidth(displayText)))
        model: setting.line.choices
        currentIndex: setting.line.value
        onActivated: index => setting.line.value = index

        FontMetrics { id: metrics; font: select.font }
    }
}
