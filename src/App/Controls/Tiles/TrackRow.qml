import QtQuick
import Tavu.App

// A song of an album: a press plays the album from here. Its other buttons are at its end.
TileLine {
    id: row

    property string number
    property string title
    property string artist             // empty when the page names the artist of all songs
    property string duration
    property bool hasVideo: false
    property bool sounding: false      // the current song plays and is not paused

    signal videoRequested

    implicitHeight: 48
    Accessible.name: number + ". " + title + ", " + (artist ? artist + ", " : "") + duration
    Accessible.description: isSelected ? qsTr("Selected") : current ? qsTr("Playing") : ""

    Item {
        id: lead
        anchors.left: parent.left
        width: 48
        height: parent.height

        InnerText {
            anchors.centerIn: parent
            text: row.number
            font: Theme.caption
            color: Theme.textSoft
            visible: !sign.visible && !playing.active
        }
        Icon {
            id: sign
            anchors.centerIn: parent
            glyph: row.isSelected ? "check-lg" : "play-fill"
            size: 18
            color: row.isSelected ? Theme.accent : Theme.text
            visible: row.isSelected || row.hovered && !row.current
        }
        Loader {
            id: playing
            anchors.centerIn: parent
            active: row.current && !row.isSelected
            // Loaders of Qt 6.4 make no bound components.
            sourceComponent: PlayingGlyph { moving: row.sounding }   // qmllint disable unqualified
        }
    }
    Column {
        anchors { left: lead.right; right: tail.left; rightMargin: Theme.s3; verticalCenter: parent.verticalCenter }

        InnerText {
            width: parent.width
            text: row.title
            font: Theme.label
            color: row.current ? Theme.accent : Theme.text
            elide: Text.ElideRight
            horizontalAlignment: Text.AlignLeft
        }
        InnerText {
            width: parent.width
            text: row.artist
            font: Theme.caption
            color: row.softColor
            elide: Text.ElideRight
            horizontalAlignment: Text.AlignLeft
            visible: text
        }
    }
    Row {
        id: tail
        anchors { right: parent.right; rightMargin: Theme.s3; verticalCenter: parent.verticalCenter }

        TileButton {
            glyph: "camera-video"
            text: qsTr("Music video")
            visible: row.hasVideo
            onClicked: row.videoRequested()
        }
        InnerText {
            width: 64
            anchors.verticalCenter: parent.verticalCenter
            text: row.duration
            font: Theme.caption
            color: row.softColor
            horizontalAlignment: Text.AlignRight
        }
        TileButton {
            glyph: "three-dots"
            text: qsTr("More")
            onClicked: row.view?.OpenMenu(row, mapToItem(row, 0, height))
        }
    }
}
