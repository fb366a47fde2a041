pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// Breadcrumbs: where the user is. A single place is the heading of its page; of several, all but the last lead back.
Row {
    id: trail

    property var places: []
    property real room: Infinity               // long names are shortened to fit, so that the way back stays in view
    readonly property real share: Math.max(80, room / places.length)
    // A long trail with little room has dots for the places in the middle, so that the others stay readable.
    readonly property bool isFolded: places.length > 3 && share < 110

    signal chosen(int index)

    Repeater {
        model: trail.places

        Row {
            id: step
            required property string modelData
            required property int index
            height: Math.max(Theme.control, name.height)
            readonly property bool last: index === trail.places.length - 1
            readonly property bool alone: trail.places.length === 1

            PlainText {
                id: name
                anchors.verticalCenter: parent.verticalCenter
                width: Math.min(implicitWidth, Math.max(trail.room - step.x, trail.share))
                elide: Text.ElideRight
                text: step.modelData
                font: !step.alone ? Theme.label : whole.advanceWidth <= trail.room ? Theme.headline : Theme.title
                color: Theme.text
                visible: step.last
                Accessible.role: Accessible.Heading

                TextMetrics { id: whole; font: Theme.headline; text: step.modelData }
            }
            ActionButton {
                readonly property bool isDots: trail.isFolded && step.index > 0 && step.index < trail.places.length - 2
                width: Math.min(implicitWidth, trail.isFolded ? 80 : trail.share - 14 - 2 * Theme.s2)
                toolTip: isDots || width < implicitWidth ? step.modelData : ""
                leftPadding: 0
                rightPadding: 0
                flat: true
                text: step.modelData
                display: isDots ? AbstractButton.IconOnly : AbstractButton.TextBesideIcon
                glyph: isDots ? "three-dots" : ""
                foreground: Theme.textSoft
                visible: !step.last
                onClicked: trail.chosen(step.index)
            }
            Icon {
                anchors.verticalCenter: parent.verticalCenter
                width: 14 + 2 * Theme.s2
                glyph: "chevron-right"
                size: 12
                color: Theme.textFaint
                visible: !step.last
            }
        }
    }
}
