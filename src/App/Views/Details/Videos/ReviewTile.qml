import QtQuick
import Tavu.App

// The first lines of a review. A click shows the whole text.
Tile {
    id: tile

    required property ReviewDataSource item

    implicitWidth: Theme.narrow ? 280 : 368
    implicitHeight: words.y + 3 * Math.ceil(line.lineSpacing) + Theme.s4 + foot.height + Theme.s4
    Accessible.role: Accessible.Button
    Accessible.name: item.author + (item.source ? ", " + item.source : "") + ": " + item.text
    Accessible.onPressAction: Click()

    FontMetrics { id: line; font: Theme.caption }
    Rectangle { anchors.fill: parent; radius: Theme.radius; color: Theme.glass }
    Loader {
        anchors.fill: parent
        active: tile.wasVisited
        sourceComponent: StateLayer { control: tile }          // qmllint disable unqualified
    }
    InnerText {
        id: words
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: Theme.s4 }
        text: tile.item.text
        font: Theme.caption
        color: Theme.text
        wrapMode: Text.WordWrap
        maximumLineCount: 3
        elide: Text.ElideRight
        horizontalAlignment: Text.AlignLeft
    }
    Row {
        id: foot
        readonly property real room: width - sign.width - spacing      // "x" would cause a binding loop in RTL layouts
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: Theme.s4 }
        spacing: Theme.s2

        Icon {
            id: sign
            anchors.verticalCenter: parent.verticalCenter
            glyph: tile.item.glyph
            size: 16
            color: Theme.textSoft
        }
        InnerText {
            id: author
            width: Math.min(implicitWidth, foot.room)
            text: tile.item.author
            font: Theme.label
            color: Theme.text
            elide: Text.ElideRight
        }
        InnerText {
            width: Math.max(0, foot.room - author.width - foot.spacing)
            text: tile.item.source
            font: Theme.caption
            color: Theme.textSoft
            elide: Text.ElideRight
            horizontalAlignment: Text.AlignLeft
        }
    }
}
