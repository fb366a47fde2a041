import QtQuick
import Tavu.App

// A line that runs along the top of a page or popup while something is loading.
Item {
    id: line

    property bool running: true

    implicitHeight: 2
    clip: true
    visible: running

    Rectangle {
        id: spark
        width: Theme.reducedMotion ? line.width : line.width / 4
        height: parent.height
        color: Theme.accent

        NumberAnimation on x {
            from: -spark.width
            to: line.width
            duration: 1400
            loops: Animation.Infinite
            running: line.visible && !Theme.reducedMotion
        }
    }
}
