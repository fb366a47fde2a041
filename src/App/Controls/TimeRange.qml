import QtQuick
import Tavu.App

// Where a film or song is, in milliseconds.
Range {
    readonly property bool isTime: true        // which screen readers say in their own way: see ScreenReaders.cpp

    tint: Theme.accent
    keyStep: 10000
    Accessible.name: qsTr("Position")
}
