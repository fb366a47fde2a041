import QtQuick

// Covers everything outside of an open menu or list, so that a press there only closes it. A right click goes through,
// to open another menu.
MouseArea {
    acceptedButtons: Qt.AllButtons & ~Qt.RightButton
    hoverEnabled: true
    onWheel: wheel => wheel.accepted = true
}
