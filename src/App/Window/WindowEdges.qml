import QtQuick
import Tavu.App

// The edge of a window that has no frame of its own: a line, and what resizes it.
Item {
    id: frame

    readonly property int reach: 6

    component Edge: MouseArea {
        required property int edges
        cursorShape: edges === (Qt.TopEdge | Qt.LeftEdge) || edges === (Qt.BottomEdge | Qt.RightEdge) ? Qt.SizeFDiagCursor
                   : edges === (Qt.TopEdge | Qt.RightEdge) || edges === (Qt.BottomEdge | Qt.LeftEdge) ? Qt.SizeBDiagCursor
                   : edges & (Qt.LeftEdge | Qt.RightEdge) ? Qt.SizeHorCursor : Qt.SizeVerCursor
        onPressed: {
            WindowState.CloseMenus()
            Window.window.startSystemResize(edges)
        }
    }

    Rectangle { anchors.fill: parent; color: "transparent"; border { width: 1; color: Theme.hairline } }

    Edge { edges: Qt.TopEdge; width: frame.width; height: frame.reach }
    Edge { edges: Qt.BottomEdge; width: frame.width; height: frame.reach; y: frame.height - height }
    Edge { edges: Qt.LeftEdge; width: frame.reach; height: frame.height }
    Edge { edges: Qt.RightEdge; width: frame.reach; height: frame.height; x: frame.width - width }

    Edge { edges: Qt.TopEdge | Qt.LeftEdge; width: 2 * frame.reach; height: width }
    Edge { edges: Qt.TopEdge | Qt.RightEdge; width: 2 * frame.reach; height: width; x: frame.width - width }
    Edge { edges: Qt.BottomEdge | Qt.LeftEdge; width: 2 * frame.reach; height: width; y: frame.height - height }
    Edge { edges: Qt.BottomEdge | Qt.RightEdge; width: 2 * frame.reach; height: width; x: frame.width - width; y: frame.height - height }
}
