pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Shows the menu that a page has opened.
Item {
    id: layer

    required property TavuMenuFlyout flyout            // null when there is none

    Repeater {
        model: layer.flyout ? [layer.flyout] : []

        Item {
            id: around
            required property TavuMenuFlyout modelData
            readonly property rect place: mapFromItem(null, modelData?.place ?? Qt.rect(0, 0, 0, 0))   // it may go first

            anchors.fill: parent

            ActionMenu {
                id: menu
                readonly property bool hasRoomBeside: around.place.x + width <= around.width - margins
                readonly property bool hasRoomBelow: around.place.bottom + height <= around.height - margins
                x: hasRoomBeside ? around.place.x : around.place.right - width
                y: hasRoomBelow ? around.place.bottom : around.place.y - height
                commands: around.modelData?.commands ?? []
                onCommandChosen: command => command.triggered(around.modelData.place)
                onClosed: around.modelData?.Close()
                Component.onCompleted: open()
            }
        }
    }
}
