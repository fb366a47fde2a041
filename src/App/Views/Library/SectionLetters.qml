pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// An overlay with the letters of a long list. Each letter leads to the first item that begins with it.
KeyboardScroller {
    id: view

    required property var letters

    signal chosen(place: int)          // in `letters`, where a letter may occur twice
    signal dismissed()                 // by a click beside the letters

    // Moves the keyboard focus to the letter at this place.
    function takeKeyboard(place: int) {
        buttons.itemAt(Math.max(0, place)).forceActiveFocus(Qt.OtherFocusReason)
    }

    readonly property int side: Theme.narrow ? 64 : 96
    readonly property int columns: Math.max(1, Math.min(9, Math.floor((width - 2 * Theme.pageMargin) / side)))

    flickableDirection: Flickable.VerticalFlick
    contentHeight: Math.max(height, grid.height + 2 * Theme.s5)

    MouseArea { width: view.width; height: view.contentHeight; onClicked: view.dismissed() }
    Grid {
        id: grid
        anchors.centerIn: parent
        columns: view.columns

        Repeater {
            id: buttons
            model: view.letters

            AbstractButton {
                id: letter
                required property string modelData
                required property int index
                objectName: "letter" + modelData
                width: view.side
                height: view.side
                text: modelData
                Accessible.name: text
                background: Item { StateLayer { control: letter; radius: Theme.radiusLarge; gap: -6 } }
                contentItem: InnerText {
                    text: letter.text
                    font: Theme.narrow ? Theme.headline : Theme.display
                    color: Theme.text
                    horizontalAlignment: Text.AlignHCenter
                    elide: Text.ElideRight                         // servers may send whole words as letters
                    verticalAlignment: Text.AlignVCenter
                }
                onClicked: view.chosen(index)
            }
        }
    }
}
