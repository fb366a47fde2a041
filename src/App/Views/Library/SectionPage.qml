pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Everything in one section, as a wall of posters.
Item {
    id: page

    required property SectionItems items       // null while nothing is open
    readonly property string error: items ? items.error : ""

    TileGrid {
        id: grid
        anchors { fill: parent; leftMargin: Theme.pageMargin; rightMargin: Theme.pageMargin }
        topMargin: Theme.s2
        model: page.items
        clip: true
        focus: true
        delegate: MediaTile {
            required property var model
            width: grid.tile
            title: model.title ?? ""
            subtitle: model.subtitle ?? ""
            picture: model.picture ?? ""
            progress: model.progress ?? 0
            fresh: model.isFresh ?? false
        }
    }

    Column {
        anchors.centerIn: parent
        spacing: Theme.s4
        visible: page.error

        PlainText {
            anchors.horizontalCenter: parent.horizontalCenter
            width: Math.min(implicitWidth, page.width - 2 * Theme.pageMargin)
            text: page.error
            font: Theme.title
            color: Theme.text
            wrapMode: Text.Wrap
        }
        ActionButton {
            anchors.horizontalCenter: parent.horizontalCenter
            highlighted: true
            text: qsTr("Try again")
            onClicked: page.items.Load()
        }
    }
}
