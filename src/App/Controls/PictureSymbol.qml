import Tavu.App

// Stands in the middle of the surface that holds the place of a missing picture.
Icon {
    anchors.centerIn: parent
    size: Math.max(16, Math.min(32, parent.width / 3))
    color: Theme.textFaint
}
