import QtQuick
import Tavu.App

// The soft shadow under what floats: menus, popups, toasts.
BorderImage {
    property real corner: Theme.radiusLarge
    property int reach: 40
    readonly property int edge: Math.min(corner + 2 * reach, Math.floor(Math.min(width, height) / 2))

    anchors { fill: parent; margins: -reach }
    z: -1
    // A border takes as many pixels of the picture as it covers on the screen, so the picture is made for the screen's
    // pixels.
    readonly property real pixels: Screen.devicePixelRatio
    source: !visible ? "" : "image://shadow/" + Math.round(corner * pixels) + "/" + Math.round(reach * pixels)
    border { left: edge; right: edge; top: edge; bottom: edge }
    opacity: 0.55
}
