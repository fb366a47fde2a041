pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// The current video and the current song, playing or not, in a popup at the button "Now playing".
PopupFrame {
    id: frame

    required property var popup
    readonly property PlayQueueItemDataSource video: popup.video
    readonly property MusicPlayerItemDataSource music: popup.music
    readonly property MusicPlayerItemDataSource musicHere: popup.musicHere
    readonly property bool isVideoLast: !popup.isVideoPlaying && PlayingMusic.isOpen

    component Playing: AbstractButton {
        id: playing

        property string detail
        property string picture
        property string glyph
        property real ratio: 1
        property string order  // what a click does, if it does not open the player
        property bool isPlaying: false
        property bool isOpen: isPlaying
        readonly property string activity: isPlaying ? qsTr("Playing") : isOpen ? qsTr("Paused") : qsTr("Stopped")

        width: parent?.width ?? 0
        implicitHeight: 88
        Accessible.name: text + (detail ? ", " + detail : "")
        Accessible.description: order ? activity + ", " + order : activity
        background: Rectangle { radius: Theme.radius; color: "transparent"; StateLayer { control: playing; gap: -3 } }

        Picture {
            id: image
            anchors { left: parent.left; top: parent.top; margins: Theme.s2 }
            width: Math.round(72 * playing.ratio)
            height: 72
            source: playing.picture
            glyph: playing.glyph
            radius: Theme.radiusSmall
        }
        Column {
            anchors {
                left: image.right
                leftMargin: Theme.s3
                right: sign.left
                rightMargin: Theme.s2
                verticalCenter: parent.verticalCenter
            }

            PlainText {
                width: parent.width
                text: playing.text
                font: Theme.label
                color: playing.isOpen ? Theme.accent : Theme.text
                elide: Text.ElideRight
                horizontalAlignment: Text.AlignLeft
            }
            PlainText {
                width: parent.width
                text: playing.detail
                font: Theme.caption
                color: Theme.textSoft
                elide: Text.ElideRight
                horizontalAlignment: Text.AlignLeft
            }
            PlainText {
                width: parent.width
                visible: !playing.isPlaying
                text: playing.activity
                font: Theme.caption
                color: Theme.textFaint
                elide: Text.ElideRight
                horizontalAlignment: Text.AlignLeft
            }
        }
        PlayingGlyph {
            id: sign
            anchors { right: parent.right; rightMargin: Theme.s3; verticalCenter: parent.verticalCenter }
            visible: playing.isOpen && !playing.order
            moving: playing.isPlaying
        }
        Icon {
            anchors.centerIn: sign
            visible: playing.order
            glyph: playing.isPlaying ? "pause-fill" : "play-fill"
            size: 24
        }
    }

    component Video: Playing {
        text: frame.video?.title ?? ""
        detail: ((frame.video?.subtitle ?? "") + " " + (frame.video?.episodeTitle ?? "")).trim()
        picture: frame.video?.thumb ?? ""
        ratio: Theme.posterRatio
        isPlaying: frame.popup.isVideoPlaying
        glyph: "film"
        onClicked: frame.popup.OpenVideo()
    }

    implicitWidth: 400
    margin: Theme.s4
    heading: qsTr("Now playing")
    busy: popup.progressBar.isBusy

    PlainText {
        width: parent.width
        visible: !frame.busy && !frame.video && !frame.music && !frame.musicHere
        text: qsTr("No movie, episode or song is playing.")
        font: Theme.body
        color: Theme.textSoft
        wrapMode: Text.Wrap
    }
    Video { visible: frame.video && !frame.isVideoLast; focus: frame.video !== null && !frame.isVideoLast }
    Playing {
        visible: frame.music
        focus: (!frame.video || frame.isVideoLast) && frame.music !== null
        text: frame.music?.title ?? ""
        detail: [frame.music?.artist, frame.music?.album].filter(text => text).join(" · ")
        picture: frame.music?.image ?? ""
        glyph: "music-note-beamed"
        isPlaying: PlayingMusic.isPlaying
        isOpen: PlayingMusic.isOpen
        onClicked: frame.popup.OpenMusic()
    }
    Playing {
        visible: frame.musicHere
        focus: !frame.video && !frame.music && frame.musicHere !== null
        text: frame.musicHere?.title ?? ""
        detail: qsTr("On this device")
        picture: frame.musicHere?.image ?? ""
        glyph: "music-note-beamed"
        isPlaying: frame.popup.isMusicHerePlaying
        isOpen: true
        order: isPlaying ? qsTr("Pause") : qsTr("Play")
        onClicked: frame.popup.PauseOrResumeMusicHere()
    }
    Video { visible: frame.video && frame.isVideoLast }
}
