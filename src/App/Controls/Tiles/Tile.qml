import QtQuick
import Tavu.App

// What all tiles and lines of a TileView have in common. By itself it is a plain thing to click.
// It has no Qt Control inside and nothing that only few tiles show, since a wall has many.
MouseArea {
    id: tile

    // The view says these, and gives each kind of tile its "item".
    property TileView view
    property int index: -1
    property bool isSelected: false
    property bool isReady: true        // not yet while the view flies by: pictures can wait

    readonly property bool isSelecting: view?.isSelecting ?? false
    readonly property bool hovered: containsMouse
    readonly property bool isLit: containsMouse || activeFocus && Theme.keyboardInUse

    hoverEnabled: true
    acceptedButtons: view ? Qt.LeftButton | Qt.RightButton : Qt.LeftButton
    Accessible.role: Accessible.Button
    Accessible.onPressAction: view?.Click(tile)

    onClicked: mouse => {
        if (mouse.button === Qt.RightButton)
            view.OpenMenu(tile, Qt.point(mouse.x, mouse.y))
        else
            view?.Click(tile)
    }
    onPressAndHold: mouse => {
        if (view)
            view.OpenMenu(tile, Qt.point(mouse.x, mouse.y))
        else
            mouse.accepted = false
    }
}
