pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Controls.Basic
import Gallery
import Tavu.App

// Each page shows one family of controls in all its states. Tab and the arrow keys reach all of them.
ApplicationWindow {
    id: gallery

    // Set by the application for each of its windows.
    property PopupHost popups
    property Dialogs dialogs
    property Toast toast
    property PageFrame rootFrame

    property Sample sample
    readonly property list<string> pages: ["Home", "Wall", "Tiles", "Lists", "Loading", "Controls", "Surfaces"]
    property string page: pages[0]
    property alias isStill: still.value            // switches animations off

    title: "Tavu – " + page
    color: Theme.ink
    onWidthChanged: Theme.windowWidth = width

    function fill(shown: var) {
        if (shown.sample !== undefined)
            shown.sample = Qt.binding(() => gallery.sample)
    }

    Binding { id: still; target: Theme; property: "reducedMotion"; value: false }
    Column {
        id: menu
        x: Theme.s4
        y: Theme.s4
        width: 200

        Repeater {
            model: gallery.pages

            ListRow {
                required property string modelData
                width: menu.width
                text: modelData
                highlighted: gallery.page === text
                onClicked: gallery.page = text
            }
        }
    }
    Loader {
        anchors { fill: parent; leftMargin: menu.width + 2 * Theme.s4 }
        clip: true
        focus: true
        source: gallery.page + ".qml"
        onLoaded: gallery.fill(item)
    }
}
