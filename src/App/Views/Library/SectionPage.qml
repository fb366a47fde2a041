pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Everything in one section, as a wall of posters.
Item {
    id: page

    required property SectionItems items       // null while nothing is open
    readonly property string error: items ? items.error : ""

    GridView {
        id: grid
        readonly property int columns: Math.max(2, Math.floor((width + Theme.s4) / (Theme.posterWidth * 0.9 + Theme.s4)))

        anchors { fill: parent; leftMargin: Theme.pageMargin; rightMargin: Theme.pageMargin }
        cellWidth: Math.floor((width + Theme.s4) / columns)
        cellHeight: (cellWidth - Theme.s4) * 1.5 + 80
        topMargin: Theme.s2
        rightMargin: -Theme.s4
        model: page.items
        clip: true
        focus: true
        opacity: page.error ? 0.12 : 1         // what is there already stays, behind the words
        delegate: MediaTile {
            required property var model
            width: grid.cellWidth - Theme.s4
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
