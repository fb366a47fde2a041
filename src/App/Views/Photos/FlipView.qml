pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Shows one photo. The next ones are loaded beside it, out of sight, so that they appear at once.
Item {
    id: flip

    required property PhotoGalleryPageDataSource dataSource
    readonly property real step: width + Theme.s5
    property real offset: 0                    // of the photos from their places, while they slide
    property bool isHurried: false             // an arrow key is held: the photos change without sliding
    property PhotoGalleryItemDataSource shown: null

    signal tapped

    function find(photo: PhotoGalleryItemDataSource): PhotoView {
        for (let i = 0; i < photos.count; ++i)
            if (photos.itemAt(i)?.photo === photo)
                return photos.itemAt(i) as PhotoView
        return null
    }

    // A held key waits until the next picture is loaded, so that the view is never black.
    function flick(forwards: bool, isHeld: bool) {
        const next = photos.itemAt(dataSource.selectedPlace + (forwards ? 1 : -1)) as PhotoView
        if (isHeld && !(next?.isReady ?? true) || forwards && dataSource.IsAtEnd())
            return                             // only a slideshow begins again
        isHurried = isHeld
        forwards ? dataSource.MoveNext() : dataSource.MovePrev()
        isHurried = false
    }
    function zoomBy(factor: real) { find(shown)?.zoomBy(factor) }

    // Slides to the selected photo. The former one starts from where it is now, as after a drag.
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
    NumberAnimation {
        id: slide
        target: flip
        property: "offset"
        to: 0
        duration: Theme.calm
        easing.type: Theme.arrive
    }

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
