import QtQuick
import QtQuick.Controls.Basic
import QtQuick.Controls.impl
import Tavu.App

// The button of the application: a pill with a text and, before it, a symbol.
//   highlighted   the one main action of a page, in the accent
//   flat          without a background, for what matters less
//   display: AbstractButton.IconOnly
//                 a round button with the symbol alone; the text is still its name for
//                 screen readers and shows as a tool tip
Button {
    id: button

    property string glyph
    property int glyphSize: 20
    property int ringGap: 3            // see StateLayer
    property color foreground: highlighted ? Theme.accentInk : checked ? Theme.accent : Theme.text
    readonly property bool round: display === AbstractButton.IconOnly

    implicitWidth: round ? implicitHeight : implicitContentWidth + leftPadding + rightPadding
    implicitHeight: Theme.control
    leftPadding: round ? 0 : glyph ? 18 : 22
    rightPadding: round ? 0 : 22
    spacing: 10
    font: Theme.label
    icon { source: glyph ? Theme.icon(glyph, mirrored) : ""; width: glyphSize; height: glyphSize; color: foreground }
    opacity: enabled ? 1 : Theme.disabledOpacity
    scale: pressed ? 0.97 : 1

    ToolTip.text: text
    ToolTip.visible: round && hovered && text
    ToolTip.delay: 700

    Behavior on scale { NumberAnimation { duration: Theme.quick; easing.type: Theme.arrive } }

    background: Rectangle {
        radius: height / 2
        color: button.highlighted ? Theme.accent : button.flat ? "transparent" : Theme.glass

        StateLayer { control: button; radius: parent.radius; tint: button.foreground; gap: button.ringGap }
    }

    contentItem: IconLabel {
        icon: button.icon
        text: button.text
        font: button.font
        color: button.foreground
        spacing: button.spacing
        display: button.display
        mirrored: button.mirrored
    }
}
