import QtQuick
import Tavu.App

// A photo or video of this device. Its height follows its width.
Picture {
    id: thumbnail

    property MediaItemWithOrder mediaItem
    property real heightToWidth: 1

    implicitHeight: Math.min(2047, Math.round(width * heightToWidth))
    source: mediaItem?.picture ?? ""
    glyph: mediaItem?.isClip ? "camera-video" : "image"
    Accessible.role: Accessible.Graphic
    Accessible.name: mediaItem?.name ?? ""

    Rectangle {
        anchors { right: parent.right; top: parent.top; margins: Theme.s2 }
        width: 28
        height: 28
        radius: 14
        color: Theme.scrim
        visible: (thumbnail.mediaItem?.isClip ?? false) && thumbnail.isOpened

        Icon { anchors.centerIn: parent; glyph: "camera-video"; size: 14 }
    }
}
