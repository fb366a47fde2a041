import QtQuick
import QtQuick.Templates
import Tavu.App

// Photos over the whole window, one at a time, below their controls. A clip plays on a page of its own above both.
FocusScope {
    id: gallery

    required property PhotoGalleryPage page
    required property PhotoGalleryPageDataSource dataSource
    readonly property PhotoGalleryItemDataSource photo: dataSource.selectedItem
    readonly property bool isVideo: photo?.isVideo ?? false
    readonly property bool isStill: isVideo && !dataSource.isPlaying       // in a slideshow clips play by themselves
    // Only the buttons in the middle stay on a clip when the others hide, or it would look like a photo.
    readonly property bool isBare: isStill && !hasControls
    readonly property bool hasControls: page.isInteractive && photo !== null
    onHasControlsChanged: if (!hasControls && panel.activeFocus) flip.forceActiveFocus(Qt.OtherFocusReason)

    readonly property var clip: video.item
    readonly property real footHeight: isVideo ? clip?.footHeight ?? 0 : height - transport.y

    readonly property bool isVideoOpen: page.videoFrame !== null
    // In a slideshow the still of a clip stays until the clip moves.
    readonly property bool isVideoSeen: isVideoOpen && clip !== null && !clip.isBlank
    onIsVideoOpenChanged: (isVideoOpen ? video : flip).forceActiveFocus(Qt.OtherFocusReason)

    // Only Tab gives these buttons the focus. After a click the arrow keys still move through the photos.
    component Key: IconButton { implicitWidth: 48; implicitHeight: 48; glyphSize: 22; focusPolicy: Qt.TabFocus }
    component TransportKey: Key {
        id: key
        property bool isOnPicture              // where no shade darkens it
        anchors.verticalCenter: parent?.verticalCenter

        Rectangle { anchors.fill: parent; z: -1; radius: height / 2; color: Theme.scrim; visible: key.isOnPicture }
    }
    component Shade: GradientStop { property real amount; color: Qt.rgba(0, 0, 0, amount) }
    component Edge: Rectangle {
        property bool isAway
        opacity: isAway ? 0 : 1
        visible: opacity > 0

        Behavior on opacity { NumberAnimation { duration: Theme.calm } }
    }

    focus: true
    Keys.onPressed: event => {
        const factor = isVideoOpen ? 0 : event.key === Qt.Key_Plus ? 1.25 : event.key === Qt.Key_Minus ? 0.8 : 0
        event.accepted = factor > 0
        if (factor) flip.zoomBy(factor)
    }

    // HoverHandler also reports a resting pointer when something moves below it.
    HoverHandler {
        property point last
        onPointChanged: {
            if (point.position === last) return
            last = point.position
            gallery.page.Interact()
        }
    }

    Rectangle { anchors.fill: parent; color: "black" }
    FlipView {
        id: flip
        anchors.fill: parent
        dataSource: gallery.dataSource
        focus: true
        onTapped: gallery.page.isInteractive ? gallery.page.HideControls() : gallery.page.Interact()
        Keys.onLeftPressed: event => flick(false, event.isAutoRepeat)
        Keys.onRightPressed: event => flick(true, event.isAutoRepeat)
        Keys.onReturnPressed: event => { if (!event.isAutoRepeat) play.clicked() }
        Keys.onEnterPressed: event => { if (!event.isAutoRepeat) play.clicked() }
        Keys.onSpacePressed: event => { if (!event.isAutoRepeat) play.clicked() }
        Keys.onDownPressed: play.forceActiveFocus(Qt.TabFocusReason)
    }
    PageMessage {
        anchors.centerIn: parent
        visible: gallery.dataSource.isDataLoaded && !gallery.photo
        glyph: "image"
        title: qsTr("No photos")
        text: qsTr("Open a photo from your library to see it here.")
    }

    FocusScope {
        id: panel
        anchors.fill: parent
        opacity: (gallery.hasControls || gallery.isStill) && !gallery.isVideoOpen ? 1 : 0
        visible: opacity > 0
        Keys.onUpPressed: flip.forceActiveFocus(Qt.TabFocusReason)
        Binding {
            target: gallery.page
            property: "isPointerOver"
            value: overTransport.hovered || overOthers.hovered
        }
        Binding {
            target: gallery.dataSource
            property: "isChoosingFile"
            value: saving.dialog?.visible ?? false
        }

        Behavior on opacity { NumberAnimation { duration: Theme.calm } }

        Edge {
            isAway: gallery.isBare
            width: parent.width
            height: 120 + Theme.titleBar
            gradient: Gradient { Shade { position: 0; amount: 0.6 } Shade { position: 1; amount: 0 } }
        }
        Edge {
            isAway: gallery.isBare
            anchors.bottom: parent.bottom
            width: parent.width
            height: 200
            gradient: Gradient { Shade { position: 0; amount: 0 } Shade { position: 1; amount: 0.7 } }
        }
        Edge {
            id: top
            isAway: gallery.isBare
            color: "transparent"       // not for the others: no gradient is painted then
            readonly property int gap: Theme.narrow ? Theme.s3 : Theme.s5
            anchors {
                left: parent.left
                right: parent.right
                top: parent.top
                margins: gap
                topMargin: Theme.titleBar || gap
            }
            height: 48

            // Outside full screen the title bar has a back button.
            Key {
                id: back
                anchors { left: parent.left; verticalCenter: parent.verticalCenter }
                width: visible ? implicitWidth : 0
                glyph: "arrow-left"
                text: qsTr("Back")
                visible: Theme.isFullScreen
                onClicked: gallery.page.GoBack()
            }
            Column {
                anchors {
                    left: back.right
                    leftMargin: back.visible ? Theme.s2 : Theme.pageMargin - top.gap
                    right: players.left
                    rightMargin: Theme.s4
                    verticalCenter: parent.verticalCenter
                }

                PlainText {
                    width: parent.width
                    text: gallery.photo?.title ?? ""
                    font: Theme.title
                    color: Theme.text
                    elide: Text.ElideRight
                    Accessible.role: Accessible.Heading
                }
                PlainText {
                    width: parent.width
                    visible: text
                    text: gallery.dataSource.status
                    font: Theme.caption
                    color: Theme.textSoft
                    elide: Text.ElideRight
                }
            }
            PlayersButton {
                id: players
                focusPolicy: Qt.TabFocus
                anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                command: gallery.page.players
            }
        }
        Row {
            id: transport
            // Over a clip the buttons are in the middle, as in video players.
            x: (parent.width - width) / 2
            y: gallery.isVideo ? (parent.height - height) / 2
                : parent.height - height - Theme.s4 - (Theme.narrow ? 56 : 0)
            height: 64
            spacing: Theme.s3
            LayoutMirroring.enabled: false         // time runs from left to right in all languages

            HoverHandler { id: overTransport }
            // Takes the presses beside the buttons and on disabled ones, which would otherwise reach the photo.
            TapHandler { gesturePolicy: TapHandler.WithinBounds }
            TransportKey {
                isOnPicture: gallery.isVideo
                glyph: "skip-start-fill"
                text: qsTr("Previous")
                enabled: gallery.dataSource.canSkipPrevious
                onClicked: gallery.dataSource.MovePrev()
            }
            ActionButton {
                id: play
                readonly property bool pauses: gallery.dataSource.isPlaying && !gallery.isVideo
                implicitHeight: 64
                focus: true
                focusPolicy: Qt.TabFocus
                display: AbstractButton.IconOnly
                glyph: pauses ? "pause-fill" : "play-fill"
                glyphSize: 30
                text: pauses ? qsTr("Pause slideshow") : gallery.isVideo ? qsTr("Play") : qsTr("Play slideshow")
                foreground: Theme.ink
                background: Rectangle {
                    radius: height / 2
                    color: Theme.text
                    StateLayer { control: play; radius: parent.radius; tint: Theme.ink; toolTip: play.toolTip }
                }
                onClicked: gallery.isVideo ? gallery.page.PlayVideo() : gallery.page.ToggleSlideshow()
            }
            TransportKey {
                isOnPicture: gallery.isVideo
                glyph: "stop-fill"
                text: qsTr("Stop")
                visible: gallery.dataSource.canStop
                onClicked: gallery.page.Stop()
            }
            TransportKey {
                isOnPicture: gallery.isVideo
                glyph: "skip-end-fill"
                text: qsTr("Next")
                enabled: gallery.dataSource.canSkipNext
                onClicked: gallery.dataSource.MoveNext()
            }
        }
        Row {
            anchors {
                right: parent.right
                rightMargin: Theme.narrow ? (parent.width - width) / 2 : top.gap
                bottom: parent.bottom
                bottomMargin: Theme.narrow ? Theme.s2 : Theme.s5
            }
            visible: !gallery.isVideo

            HoverHandler { id: overOthers }
            TapHandler { gesturePolicy: TapHandler.WithinBounds }
            Key {
                glyph: gallery.dataSource.isRepeatingOne ? "repeat-1" : "repeat"
                text: gallery.dataSource.isRepeatingOne ? qsTr("Repeat photo") : qsTr("Repeat")
                visible: gallery.dataSource.canRepeat
                checked: gallery.dataSource.isRepeating
                onClicked: gallery.page.ChangeRepeat()
            }
            Key {
                glyph: "images"
                text: qsTr("Related photos")
                visible: gallery.dataSource.hasRelatedPhotos
                onClicked: gallery.page.ShowRelatedPhotos()
            }
            Key {
                id: share
                glyph: "share"
                text: qsTr("Share")
                onClicked: gallery.page.OpenShareMenu(share.mapToItem(null, Qt.rect(0, 0, width, height)))
            }
            Key {
                glyph: "box-arrow-down"
                text: qsTr("Save")
                enabled: gallery.dataSource.canSave && !gallery.page.isSaving
                TavuMetricsBehavior.action: "download"
                onClicked: saving.ask()
            }
        }
    }
    Loader {
        id: saving

        readonly property var dialog: item

        // Creates a new dialog each time, since a dialog keeps what was chosen.
        function ask() {
            source = ""
            setSource("SavePhotoDialog.qml",
                { page: gallery.page, gallery: gallery, suggestion: gallery.page.BeginSaving(), visible: true })
        }
    }
    MessageBar {
        anchors { horizontalCenter: parent.horizontalCenter; top: parent.top; topMargin: 96 }
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        message: gallery.dataSource.failure
        floating: true
    }
    Rectangle { anchors.fill: parent; color: "black"; visible: gallery.isVideoSeen }
    PageHost {
        id: video
        anchors.fill: parent
        frame: gallery.page.videoFrame
        visible: gallery.isVideoOpen
        opacity: gallery.isVideoSeen ? 1 : 0
    }
}
