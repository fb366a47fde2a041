pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// One photo, and out of sight beside it the next ones, so that they are there at once.
Item {
    id: flip

    required property PhotoGalleryPageDataSource dataSource
    readonly property real step: width + Theme.s5
    property real offset: 0                    // of the photos, on their way
    property bool isHurried: false             // a key is held: nothing moves, it just changes
    property PhotoGalleryItemDataSource shown: null

    signal tapped

    function find(photo: PhotoGalleryItemDataSource): PhotoView {
        for (let i = 0; i < photos.count; ++i)
            if (photos.itemAt(i)?.photo === photo)
                return photos.itemAt(i) as PhotoView
        return null
    }

    // Held keys go on as fast as the pictures come, and nothing is black meanwhile.
    function flick(forwards: bool, isHeld: bool) {
        const next = photos.itemAt(dataSource.selectedPlace + (forwards ? 1 : -1)) as PhotoView
        if (isHeld && !(next?.isReady ?? true))
            return
        isHurried = isHeld
        forwards ? dataSource.MoveNext() : dataSource.MovePrev()
        isHurried = false
    }
    function zoomBy(factor: real) { find(shown)?.zoomBy(factor) }

    // What was shown leaves from where it is.
    function follow() {
        const photo = dataSource.selectedItem
        if (photo === shown)
            return
        const before = isHurried ? null : find(shown)
        shown = photo
        slide.stop()
        offset = before ? offset - before.place * step : 0
        slide.start()
    }

    clip: true
    Component.onCompleted: follow()
    Connections {
        target: flip.dataSource
        function onSelectionChanged() { flip.follow() }
    }
    NumberAnimation { id: slide; target: flip; property: "offset"; to: 0; duration: Theme.calm; easing.type: Theme.arrive }

    Repeater {
        id: photos
        model: flip.dataSource.nearby

        PhotoView {
            required property int index
            required property PhotoGalleryItemDataSource item

            place: index - flip.dataSource.selectedPlace
            x: place * flip.step + flip.offset
            width: flip.width
            height: flip.height
            photo: item
            onPlaceChanged: if (place) zoom = 1
        }
    }

    TapHandler { onTapped: flip.tapped() }
    DragHandler {
        acceptedDevices: PointerDevice.TouchScreen
        enabled: !(flip.find(flip.shown)?.isZoomed ?? false)
        target: null
        yAxis.enabled: false
        onActiveTranslationChanged: if (active) flip.offset = activeTranslation.x
        onActiveChanged: {
            slide.stop()
            if (active)
                return
            const way = flip.offset / flip.width
            if (way < -0.2 && flip.dataSource.canSkipNext) flip.dataSource.MoveNext()
            else if (way > 0.2) flip.dataSource.MovePrev()
            if (!slide.running) slide.start()
        }
    }
}
