pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The cover of the current song, in a vertical strip with those of its neighbours. Swiping up skips to the next song,
// down to the previous one.
Item {
    id: skipper

    property string previousSongImage
    property string currentSongImage
    property string nextSongImage

    signal skipPrevious
    signal skipNext

    readonly property int edge: Math.floor(width)
    readonly property int skipThreshold: 100
    property real offset: 0            // how far the strip is moved away from the current cover

    function centre() {
        slide.stop()
        offset = 0
    }

    function release() {
        slide.to = offset > skipThreshold ? edge : offset < -skipThreshold ? -edge : 0
        slide.restart()
    }

    // The cover that slid into view becomes the current one before the skip is signalled. A player may also start the
    // same song again, or fail: then `outcome` brings that song's cover back.
    function skip(cover: string, tell: var) {
        current.showAtOnce(cover)
        offset = 0
        outcome.restart()
        tell()
    }

    implicitHeight: edge
    clip: true
    // The neighbours may change while a finger is already moving the strip.
    onPreviousSongImageChanged: if (!finger.active) centre()
    onCurrentSongImageChanged: { centre(); outcome.stop() }
    onNextSongImageChanged: if (!finger.active) centre()

    component Cover: FadingImage {
        id: cover
        width: skipper.edge
        height: skipper.edge
        isWhole: true
        radius: Theme.radius
        fixedSize: Qt.size(skipper.Window.width, skipper.Window.height)

        Rectangle {
            anchors.fill: parent
            z: -1
            visible: cover.isMissing
            radius: cover.radius
            color: Theme.raised

            PictureSymbol { glyph: "music-note-beamed"; size: cover.width / 6 }
        }
    }

    Column {
        y: skipper.offset - skipper.edge

        Cover { source: skipper.previousSongImage }
        Cover { id: current; source: skipper.currentSongImage }
        Cover { source: skipper.nextSongImage }
    }

    DragHandler {
        id: finger
        target: null
        xAxis.enabled: false
        onActiveTranslationChanged: {
            const lowest = skipper.nextSongImage ? -skipper.edge : 0
            const highest = skipper.previousSongImage ? skipper.edge : 0
            if (active) skipper.offset = Math.max(lowest, Math.min(highest, activeTranslation.y))
        }
        onActiveChanged: if (!active) skipper.release()
    }

    Timer { id: outcome; interval: 3000; onTriggered: current.showAtOnce(skipper.currentSongImage) }
    NumberAnimation {
        id: slide
        target: skipper
        property: "offset"
        duration: Theme.calm
        easing.type: Theme.arrive
        onFinished: {
            if (to > 0) skipper.skip(skipper.previousSongImage, skipper.skipPrevious)
            else if (to < 0) skipper.skip(skipper.nextSongImage, skipper.skipNext)
        }
    }
}
