import QtQuick
import Tavu.App

// A group of photos: one of them, what they have in common, and how many they are.
Tile {
    id: tile

    required property PhotoTagGroupDataSource item

    implicitHeight: Math.round(width * 0.75)
    Accessible.role: Accessible.Button
    Accessible.name: item.title + ", " + item.count
    Accessible.onPressAction: Click()

    Picture { anchors.fill: parent; source: tile.isReady ? tile.item.image : ""; glyph: "images" }
    Rectangle {
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
        height: parent.height / 2
        radius: Theme.radius
        gradient: Gradient {
            GradientStop { position: 0; color: "transparent" }
            GradientStop { position: 1; color: Theme.scrim }
        }
    }
    Icon {
        id: sign
        anchors { left: parent.left; leftMargin: Theme.s4; verticalCenter: name.verticalCenter }
        glyph: tile.item.glyph
        size: 16
    }
    InnerText {
        id: name
        anchors {
            left: sign.right
            leftMargin: Theme.s2
            right: count.left
            rightMargin: Theme.s2
            bottom: parent.bottom
            bottomMargin: Theme.s3
        }
        text: tile.item.title
        font: Theme.label
        color: Theme.text
        wrapMode: Text.Wrap
        maximumLineCount: 2
        elide: Text.ElideRight
    }
    InnerText {
        id: count
        anchors { right: parent.right; rightMargin: Theme.s4; verticalCenter: name.verticalCenter }
        text: tile.item.count
        font: Theme.label
        color: Theme.text
    }
    Loader {
        anchors.fill: parent
        active: tile.wasVisited
        // Loaders of Qt 6.4 make no bound components.
        sourceComponent: StateLayer { control: tile }   // qmllint disable unqualified
    }
}
