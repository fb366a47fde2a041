import QtQuick
import Tavu.App

// How much of something is done, as a ring with the percentage in it. With a `thickness` of half its width it is a pie.
Item {
    id: ring

    property real value                // 0 to 1
    property alias thickness: arc.thickness
    property alias color: arc.color
    property bool hasText: true

    // Rounded down; the tiny addition keeps 0.29 from becoming 28.
    readonly property int percent: Math.max(0, Math.min(100, Math.floor(value * 100 + 1e-6) || 0))

    implicitWidth: 96
    implicitHeight: width
    Accessible.role: Accessible.ProgressBar
    Accessible.name: words.text

    ProgressArc { id: arc; anchors.fill: parent; percent: ring.percent; color: Theme.accent }
    InnerText {
        id: words
        anchors.centerIn: parent
        text: qsTr("%1%").arg(ring.percent)
        font: Theme.strong
        color: Theme.text
        visible: ring.hasText
    }
}
