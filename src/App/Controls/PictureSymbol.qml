import Tavu.App

// The symbol in the middle of the placeholder for a missing picture.
Icon {
    anchors.centerIn: parent
    size: Math.max(16, Math.min(32, parent.width / 3))
    color: Theme.textFaint
}
