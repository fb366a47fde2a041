import QtQuick
import Tavu.App

Setting {
    id: setting

    required property SettingRange line

    title: line.title
    hint: line.hint
    enabled: line.isEnabled

    Range {
        width: Math.min(216, setting.width / 2)
        from: setting.line.from
        to: setting.line.to
        keyStep: Math.max(1, Math.round((to - from) / 100))
        value: Math.max(from, Math.min(to, setting.line.value))    // reads `from` and `to`, so that it follows both
        onMoved: setting.line.value = Math.round(value)
        Keys.onPressed: event => {
            const ends = { [Qt.Key_Home]: from, [Qt.Key_End]: to }
            event.accepted = event.key in ends
            if (event.accepted) setting.line.value = ends[event.key]
        }
    }
}
