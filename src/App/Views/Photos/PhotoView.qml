import QtQuick
import Tavu.App

// A photo that fits into its view. The wheel, two fingers or the keys + and - zoom it; then it can be dragged.
Flickable {
    id: view

    required property PhotoGalleryItemDataSource photo
    required property int place        // 0 for the shown photo, 1 for the next
    property real zoom: 1
    readonly property bool isZoomed: zoom > 1
    readonly property bool isMissing: picture.hasFailed || !picture.source && !photo.isLooking
    readonly property bool isReady: picture.isOpened || picture.hasFailed || !picture.source
    onIsReadyChanged: {
        photo.hasFailed = picture.hasFailed
        photo.isReady = isReady
    }

    // The point of the photo at `place` stays there.
    function zoomTo(wanted: real, place: point) {
        const next = Math.max(1, Math.min(8, wanted))
        const x = (contentX + place.x) * next / zoom - place.x
        const y = (contentY + place.y) * next / zoom - place.y
        zoom = next
        moveTo(x, y)
    }
    function zoomBy(factor: real) { zoomTo(zoom * factor, Qt.point(width / 2, height / 2)) }
    function moveTo(x: real, y: real) {
        contentX = Math.max(0, Math.min(x, contentWidth - width))
        contentY = Math.max(0, Math.min(y, contentHeight - height))
    }

    // The point in the middle stays there when the window changes its size.
    property size fitted: Qt.size(1, 1)
    function fit() {
        const x = contentX * width / fitted.width, y = contentY * height / fitted.height
        fitted = Qt.size(Math.max(1, width), Math.max(1, height))
        contentWidth = width * zoom
        contentHeight = height * zoom
        moveTo(x, y)
    }
    onWidthChanged: fit()
    onHeightChanged: fit()
    onZoomChanged: fit()

    interactive: isZoomed
    boundsBehavior: Flickable.StopAtBounds

    // These stay in place while the photo moves.
    PictureSymbol { parent: view; glyph: "image"; visible: view.isMissing && view.photo.isVideo }
    PageMessage {
        parent: view
        anchors.centerIn: parent
        visible: view.isMissing && !view.photo.isVideo
        glyph: "image"
        title: qsTr("Can’t show this photo")
    }
    BusyLine {
        parent: view
        y: Theme.titleBar
        width: view.width
        running: !view.place && !view.isReady
        opacity: running ? 1 : 0

        Behavior on opacity {                  // most photos load faster
            SequentialAnimation { PauseAnimation { duration: 300 } NumberAnimation { duration: Theme.quick } }
        }
    }
    BetterImage {
        id: picture
        width: view.contentWidth
        height: view.contentHeight
        fixedSize: Qt.size(view.width, view.height)
        isWhole: true
        source: view.photo.image
        fadeDuration: view.place ? 0 : Theme.calm      // the next photos load out of sight
        Accessible.role: Accessible.Graphic
        Accessible.name: view.photo.title

        WheelHandler {
            acceptedDevices: PointerDevice.Mouse | PointerDevice.TouchPad
            target: null
            onWheel: event => view.zoomTo(view.zoom * Math.pow(1.25, event.angleDelta.y / 120),
                picture.mapToItem(view, event.x, event.y))
        }
        PinchHandler {
            property real before: 1
            target: null
            onActiveChanged: before = view.zoom
            onActiveScaleChanged: {
                if (active) view.zoomTo(before * activeScale, picture.mapToItem(view, centroid.position))
            }
        }

        // The photo in high resolution, loaded only while it is zoomed: it may take 64 MB.
        BetterImage {
            readonly property real edge: 4096 / Screen.devicePixelRatio
            anchors.fill: parent
            fixedSize: Qt.size(edge, edge)
            isWhole: true
            source: view.zoom > 1.5 && !view.place ? view.photo.image : ""
            fadeDuration: Theme.calm
        }
    }
}
