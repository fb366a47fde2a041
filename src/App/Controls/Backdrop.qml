import QtQuick
import Tavu.App

// The art behind a page. It darkens towards the texts and ends in the window's colour; the next one
// fades in over it.
Item {
    id: backdrop

    property string file
    property bool sharp: false         // the picture of a video; everything else is out of focus
    property real reach: 1             // share of the height that the art covers

    component Shade: GradientStop { property real amount; color: Qt.alpha(Theme.ink, amount) }

    // What was here before, also the same art for another size of the window.
    Image {
        id: last
        anchors.fill: art
        mirror: art.mirror
        visible: art.status !== Image.Ready || art.opacity < 1
    }
    Image {
        id: art
        width: parent.width
        height: Math.round(parent.height * backdrop.reach)
        source: Theme.backdropArt(backdrop.file, backdrop.sharp)
        sourceSize { width: art.width; height: art.height }
        asynchronous: true
        mirror: backdrop.LayoutMirroring.enabled
        opacity: status === Image.Ready ? 1 : 0

        onOpacityChanged: if (opacity === 1) { last.sourceSize = sourceSize; last.source = source }

        Behavior on opacity { NumberAnimation { duration: Theme.slow } }
    }
    Rectangle {
        anchors.fill: art
        rotation: backdrop.LayoutMirroring.enabled ? 180 : 0
        gradient: Gradient {
            orientation: Gradient.Horizontal
            Shade { position: 0.0; amount: 0.40 }
            Shade { position: 0.4; amount: 0.16 }
            Shade { position: 1.0; amount: 0.0 }
        }
    }
    Rectangle {
        anchors { fill: art; bottomMargin: -1 }
        gradient: Gradient {
            Shade { position: 0.0; amount: 0.10 }
            Shade { position: 0.2; amount: 0.0 }
            Shade { position: 0.5; amount: 0.16 }
            Shade { position: 0.8; amount: 0.66 }
            Shade { position: 1.0; amount: 1.0 }
        }
    }
}
