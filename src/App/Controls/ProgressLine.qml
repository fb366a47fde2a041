import QtQuick
import Tavu.App

// A progress bar, on a picture or in a list. It runs from the left in every language, as time lines do.
Rectangle {
    id: line

    property real value                // 0 to 1

    implicitHeight: 4
    radius: 2
    color: Qt.rgba(1, 1, 1, 0.3)

    Rectangle {
        width: Math.max(height, line.width * Math.min(1, line.value))     // servers miscount
        height: line.height
        radius: line.radius
        color: Theme.accent
    }
}
