import QtQuick
import Tavu.App

// The soft shadow under what floats: menus, popups, toasts.
BorderImage {
    property real corner: Theme.radiusLarge
    property int reach: 40
    readonly property int edge: Math.min(corner + 2 * reach, Math.floor(Math.min(width, height) / 2))

    anchors { fill: parent; margins: -reach }
    z: -1
    // Qt takes the borders for as many pixels of the picture as they cover on the screen.
    readonly property real pixels: Screen.devicePixelRatio
    source: !visible ? "" : "image://shadow/" + Math.round(corner * pixels) + "/" + Math.round(reach * pixels)
    border { left: edge; right: edge; top: edge; bottom: edge }
    opacity: 0.55
}
