pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Chooses the audio stream or the subtitles of a video. Without an alternative, it only shows the selected one.
Row {
    id: choice

    required property StreamSelector selector
    required property string heading           // for screen readers
    property alias glyph: chip.glyph

    visible: chip.text || selector.hasWarning

    Chip {
        id: chip
        flat: true
        text: choice.selector.description
        mostTextWidth: Theme.narrow ? 240 : 400
        endGlyph: choice.selector.canSelect ? "chevron-down" : ""
        enabled: choice.selector.canSelect
        opacity: 1
        Accessible.name: choice.heading + ": " + text
        onClicked: menu.open()

        ActionMenu {
            id: menu
            y: chip.height

            Repeater {
                model: choice.selector.streams

                MenuLine {
                    required property var item
                    required property int index
                    text: item.formattedTitle
                    chosen: item.isSelected
                    onTriggered: choice.selector.Select(index)
                }
            }
        }
    }
    IconButton {
        implicitWidth: 36
        implicitHeight: 36
        glyph: "exclamation-triangle"
        glyphSize: 16
        text: qsTr("Why is this unavailable?")
        visible: choice.selector.hasWarning
        onClicked: choice.selector.ExplainWarning()
    }
}
