import QtQuick

// Lies around an open menu or list: a press beside that only closes it, unless it asks for another menu.
MouseArea {
    acceptedButtons: Qt.AllButtons & ~Qt.RightButton
    hoverEnabled: true
    onWheel: wheel => wheel.accepted = true
}
