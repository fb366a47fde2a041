import QtQuick
import Tavu.App

// The button for `PlayersCommand` on a page with buttons of its own.
IconButton {
    id: button

    required property Command command
    property Item row: button                  // the popup opens above this item when it is at the bottom

    implicitWidth: 48
    implicitHeight: 48
    glyphSize: 22
    glyph: command.glyph
    text: command.text
    foreground: command.isToggled ? Theme.accent : Theme.text
    onClicked: {
        TavuMetricsBehavior.reportClick(command.name)
        const place = mapToItem(null, 0, 0, width, height)
        place.y = row.mapToItem(null, 0, 0).y
        command.triggered(place)
    }
}
