pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The art behind a page. It darkens towards the texts and ends in the window's colour; the next one
// fades in over it.
Item {
    id: backdrop

    property string source             // a key, or one of Theme.background
    property bool sharp: false         // the picture of a video; everything else is out of focus
    property real reach: 1             // share of the height that the art covers

    component Shade: GradientStop { property real amount; color: Qt.alpha(Theme.ink, amount) }

    component Art: BetterImage {
        isToned: !backdrop.sharp
        transform: Scale { origin.x: backdrop.width / 2; xScale: backdrop.LayoutMirroring.enabled ? -1 : 1 }
    }

    // What was here before.
    Art { id: last; anchors.fill: art; visible: art.opacity < 1 }
    Art {
        id: art
        width: parent.width
        height: Math.round(parent.height * backdrop.reach)
        source: backdrop.source
        opacity: isOpened ? 1 : 0

        onOpacityChanged: if (opacity === 1) last.source = source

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
