import QtQuick
import Tavu.App

// The edge of a window that has no frame of its own: a line, and what resizes it.
Item {
    id: frame

    readonly property int reach: 6
    containmentMask: top                       // what is within them is not theirs

    // Each name of Qt's is given by itself: those in an expression are looked up among all there are, at every start.
    component Edge: MouseArea {
        property int level
        property int upright
        onPressed: {
            WindowState.CloseMenus()
            Window.window.startSystemResize(level | upright)
        }
    }

    Rectangle { anchors.fill: parent; enabled: false; color: "transparent"; border { width: 1; color: Theme.hairline } }

    Edge { id: top; level: Qt.TopEdge; cursorShape: Qt.SizeVerCursor; width: frame.width; height: frame.reach }
    Edge { level: Qt.BottomEdge; cursorShape: Qt.SizeVerCursor; width: frame.width; height: frame.reach; y: frame.height - height }
    Edge { upright: Qt.LeftEdge; cursorShape: Qt.SizeHorCursor; width: frame.reach; height: frame.height }
    Edge { upright: Qt.RightEdge; cursorShape: Qt.SizeHorCursor; width: frame.reach; height: frame.height; x: frame.width - width }

    Edge { level: Qt.TopEdge; upright: Qt.LeftEdge; cursorShape: Qt.SizeFDiagCursor; width: 2 * frame.reach; height: width }
    Edge { level: Qt.TopEdge; upright: Qt.RightEdge; cursorShape: Qt.SizeBDiagCursor; width: 2 * frame.reach; height: width; x: frame.width - width }
    Edge { level: Qt.BottomEdge; upright: Qt.LeftEdge; cursorShape: Qt.SizeBDiagCursor; width: 2 * frame.reach; height: width; y: frame.height - height }
    Edge { level: Qt.BottomEdge; upright: Qt.RightEdge; cursorShape: Qt.SizeFDiagCursor; width: 2 * frame.reach; height: width; x: frame.width - width; y: frame.height - height }
}
