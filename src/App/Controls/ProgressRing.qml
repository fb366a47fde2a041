import QtQuick
import QtQuick.Shapes
import Tavu.App

// How much of something is done, as a ring with the percentage in it.
Item {
    id: ring

    property real value                // 0 to 1
    property real thickness: 6
    property alias text: words.text

    readonly property real reach: (width - thickness) / 2

    implicitWidth: 96
    implicitHeight: 96
    Accessible.role: Accessible.ProgressBar
    Accessible.name: text

    Shape {
        anchors.fill: parent
        layer { enabled: true; samples: 4 }

        ShapePath {
            fillColor: "transparent"
            strokeColor: Qt.rgba(1, 1, 1, 0.14)
            strokeWidth: ring.thickness
            PathAngleArc { centerX: ring.width / 2; centerY: centerX; radiusX: ring.reach; radiusY: ring.reach; sweepAngle: 360 }
        }
        ShapePath {
            fillColor: "transparent"
            strokeColor: Theme.accent
            strokeWidth: ring.thickness
            capStyle: ShapePath.RoundCap
            PathAngleArc { centerX: ring.width / 2; centerY: centerX; radiusX: ring.reach; radiusY: ring.reach; startAngle: -90; sweepAngle: 360 * ring.value }
        }
    }
    PlainText { id: words; anchors.centerIn: parent; text: Math.round(ring.value * 100) + " %"; font: Theme.strong; color: Theme.text }
}
