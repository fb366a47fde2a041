pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The art behind a page. It darkens towards the texts and ends in the window's colour. The next one fades in over it,
// as soon as it is loaded.
Item {
    id: backdrop

    property string source             // a key, or one of Theme.background
    property bool sharp: false         // for the picture of a video; all other art is blurred
    property real reach: 1             // share of the height that the art covers

    property string chosen             // the source that is shown or loading
    property BetterImage shown: first
    readonly property BetterImage next: shown === first ? second : first
    readonly property bool isEmpty: first.opacity === 0 && second.opacity === 0    // then there is nothing to darken

    function showSource() {
        if (chosen === source || fade.running)
            return
        chosen = source
        next.source = chosen
    }

    onSourceChanged: showSource()

    component Shade: GradientStop { property real amount; color: Qt.alpha(Theme.ink, amount) }

    component Art: BetterImage {
        id: picture

        function arrive() { if (backdrop.next === picture) fade.start() }

        anchors.fill: parent
        isToned: !backdrop.sharp
        transform: Scale { origin.x: backdrop.width / 2; xScale: backdrop.LayoutMirroring.enabled ? -1 : 1 }
        opacity: 0
        z: backdrop.next === picture ? 1 : 0
        onImageOpened: arrive()

        // Replaces a picture that could not be loaded, until it arrives after all.
        BetterImage {
            anchors.fill: parent
            isToned: picture.isToned
            source: picture.hasFailed ? Theme.sessionBackground : ""
            onImageOpened: picture.arrive()
        }
    }

    Item {
        id: art
        width: parent.width
        height: Math.round(parent.height * backdrop.reach)

        Art { id: first }
        Art { id: second }
    }
    NumberAnimation {
        id: fade
        target: backdrop.next
        property: "opacity"
        to: 1
        duration: Theme.slow
        onFinished: {
            const before = backdrop.shown
            backdrop.shown = backdrop.next
            before.opacity = 0
            before.source = ""
            backdrop.showSource()
        }
    }
    Rectangle {
        anchors.fill: art
        visible: !backdrop.isEmpty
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
        visible: !backdrop.isEmpty
        gradient: Gradient {
            Shade { position: 0.0; amount: 0.10 }
            Shade { position: 0.2; amount: 0.0 }
            Shade { position: 0.5; amount: 0.16 }
            Shade { position: 0.8; amount: 0.66 }
            Shade { position: 1.0; amount: 1.0 }
        }
    }
}
