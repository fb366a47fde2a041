import QtQuick
import QtQuick.Templates
import Tavu.App

// The button of the application: a pill with a text and, before it, a symbol.
//   highlighted   the one main action of a page, in the accent
//   flat          without a background, for what matters less
//   display: AbstractButton.IconOnly
//                 a round button with the symbol alone; the text is still its name for
//                 screen readers and shows as a tool tip
//   display: AbstractButton.TextUnderIcon
//                 the text is below the symbol, in up to `lines` lines
Button {
    id: button

    property string glyph
    property int glyphSize: 20
    property int ringGap: 3            // see StateLayer
    property int lines: 1
    property color foreground: highlighted ? Theme.accentInk : checked ? Theme.accent : Theme.text
    property string toolTip: round ? text : ""
    readonly property bool round: display === AbstractButton.IconOnly
    readonly property bool isColumn: display === AbstractButton.TextUnderIcon

    implicitWidth: round ? implicitHeight : implicitContentWidth + leftPadding + rightPadding
    implicitHeight: Theme.control
    leftPadding: round ? 0 : glyph ? 18 : 22
    rightPadding: round ? 0 : 22
    spacing: 10
    font: Theme.label
    opacity: enabled ? 1 : Theme.disabledOpacity
    Accessible.name: text
    scale: pressed ? 0.97 : 1

    // A button that hides itself, as "Start" does when "Stop" appears, hands the focus to the nearest control.
    onVisibleChanged: if (!visible && focus && parent?.visible) Qt.callLater(handOver)
    function handOver() {
        if (visible || !activeFocus)
            return
        const row = parent as Positioner
        if (row)
            row.forceLayout()
        InputMode.PassFocusOn(button)
    }

    Behavior on scale { NumberAnimation { duration: Theme.quick; easing.type: Theme.arrive } }

    background: Rectangle {
        radius: height / 2
        color: button.highlighted ? Theme.accent : button.flat ? "transparent" : Theme.glass

        StateLayer {
            control: button
            radius: parent.radius
            tint: button.foreground
            gap: button.ringGap
            toolTip: button.toolTip
        }
    }

    // Not an IconLabel, as in Qt's own buttons: that would interpret markup and mnemonics in titles from servers.
    contentItem: Item {                // qmllint disable deferred-property-id
        id: content
        readonly property real signRoom: button.glyph && !button.isColumn ? sign.width + button.spacing : 0
        implicitWidth: button.round ? sign.width : signRoom + words.implicitWidth
        implicitHeight: parts.height

        Grid {
            id: parts
            anchors.centerIn: parent
            // The symbols of a row of buttons are at the same height, however many lines their texts have.
            anchors.verticalCenterOffset: button.lines === 1 ? 0
                : (words.lineCount - button.lines) * words.height / words.lineCount / 2
            columns: button.glyph && !button.round && !button.isColumn ? 2 : 1
            spacing: button.spacing
            horizontalItemAlignment: Grid.AlignHCenter
            verticalItemAlignment: Grid.AlignVCenter

            Icon {
                id: sign
                visible: button.glyph
                glyph: button.glyph
                size: button.glyphSize
                color: button.foreground
            }
            InnerText {
                id: words
                width: Math.min(implicitWidth, content.width - content.signRoom)
                visible: !button.round
                text: button.round ? "" : button.text          // laying out hidden text takes time, too
                font: button.font
                color: button.foreground
                elide: Text.ElideRight
                wrapMode: button.lines > 1 ? Text.Wrap : Text.NoWrap
                maximumLineCount: button.lines
                horizontalAlignment: button.isColumn ? Text.AlignHCenter : Text.AlignLeft
            }
        }
    }
}
