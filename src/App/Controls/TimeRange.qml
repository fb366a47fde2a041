import QtQuick
import Tavu.App

// The slider for the position in a film or song, in milliseconds.
Range {
    readonly property bool isTime: true        // screen readers read it as a time: see ScreenReaders.cpp

    tint: Theme.accent
    keyStep: 10000
    Accessible.name: qsTr("Position")
}
