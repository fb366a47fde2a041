import QtQuick
import Tavu.App

// A picture that gives way to the next one: it fades out, and the new one fades in once its pixels are there.
Item {
    id: fading

    property string source
    property string fallback           // shown when there is no picture, or it cannot be loaded
    property real imageOpacity: 1
    property int fadeInDelay: 0
    property alias fixedSize: image.fixedSize
    property alias isWhole: image.isWhole
    property alias radius: image.radius
    readonly property bool isMissing: !source || image.hasFailed

    // Shows `next` without fading out the old picture first.
    function showAtOnce(next: string) {
        leave.stop()
        const chosen = next || fallback
        if (chosen === image.source && image.isOpened) arrive.restart()
        else image.source = chosen
    }

    onSourceChanged: {
        if (source === image.source && !leave.running) return
        arrive.stop()
        if (image.isOpened || standIn.isOpened) leave.restart()
        else showAtOnce(source)
    }

    BetterImage {
        id: image
        anchors.fill: parent
        opacity: 0
        onImageOpened: arrive.restart()

        // Shows the fallback until the picture can be loaded after all.
        BetterImage {
            id: standIn
            anchors.fill: parent
            isWhole: image.isWhole
            radius: image.radius
            source: image.hasFailed ? fading.fallback : ""
            onImageOpened: arrive.restart()
        }
    }

    NumberAnimation {
        id: leave
        target: image
        property: "opacity"
        to: 0
        duration: Theme.calm
        onFinished: fading.showAtOnce(fading.source)
    }
    SequentialAnimation {
        id: arrive
        PauseAnimation { duration: fading.fadeInDelay }
        NumberAnimation { target: image; property: "opacity"; to: fading.imageOpacity; duration: Theme.calm }
    }
}
