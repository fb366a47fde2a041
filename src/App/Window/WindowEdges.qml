import QtQuick
import Tavu.App

// The border of our window, which the desktop gives no frame: a thin line, and the areas that resize the window.
Item {
    id: frame

    readonly property int reach: 6
    containmentMask: top                       // presses between the edges are for the window's content

    // Two properties, each set to one of Qt's names: in an expression like `Qt.TopEdge | Qt.LeftEdge`, QML would search
    // for them among all of Qt's names at every start.
    component Edge: MouseArea {
        property int level
        property int upright
        onPressed: WindowState.CloseMenus()
        // Not for a mere click: the desktop would miss its release, and the edge would follow the pointer.
        onPositionChanged: {
            Window.window.startSystemResize(level | upright)
            visible = false                    // ends the press: under Wayland, the desktop keeps the release
            visible = true
        }
    }

    // The line is opaque: for a translucent one, Qt would wake several threads with each picture of a film.
    Rectangle {
        anchors.fill: parent
        enabled: false
        color: "transparent"
        border { width: 1; color: Qt.tint(Theme.ink, Theme.hairline) }
    }

    Edge { id: top; level: Qt.TopEdge; cursorShape: Qt.SizeVerCursor; width: frame.width; height: frame.reach }
    Edge {
        level: Qt.BottomEdge
        cursorShape: Qt.SizeVerCursor
        width: frame.width
        height: frame.reach
        y: frame.height - height
    }
    Edge { upright: Qt.LeftEdge; cursorShape: Qt.SizeHorCursor; width: frame.reach; height: frame.height }
    Edge {
        upright: Qt.RightEdge
        cursorShape: Qt.SizeHorCursor
        width: frame.reach
        height: frame.height
        x: frame.width - width
    }

    Edge {
        level: Qt.TopEdge
        upright: Qt.LeftEdge
        cursorShape: Qt.SizeFDiagCursor
        width: 2 * frame.reach
        height: width
    }
    Edge {
        level: Qt.TopEdge
        upright: Qt.RightEdge
        cursorShape: Qt.SizeBDiagCursor
        width: 2 * frame.reach
        height: width
        x: frame.width - width
    }
    Edge {
        level: Qt.BottomEdge
        upright: Qt.LeftEdge
        cursorShape: Qt.SizeBDiagCursor
        width: 2 * frame.reach
        height: width
        y: frame.height - height
    }
    Edge {
        level: Qt.BottomEdge
        upright: Qt.RightEdge
        cursorShape: Qt.SizeFDiagCursor
        width: 2 * frame.reach
        height: width
        x: frame.width - width
        y: frame.height - height
    }
}
