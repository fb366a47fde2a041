import QtQuick
import Tavu.App

// The players, on a page with buttons of its own.
IconButton {
    id: button

    required property Command command

    implicitWidth: 48
    implicitHeight: 48
    glyphSize: 22
    glyph: command.glyph
    text: command.text
    foreground: command.isToggled ? Theme.accent : Theme.text
    onClicked: {
        TavuMetricsBehavior.reportClick(command.name)
        command.triggered(mapToItem(null, 0, 0, width, height))
    }
}
