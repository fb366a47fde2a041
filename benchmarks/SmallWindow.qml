import QtQuick

Rectangle {
    color: "#203040"

    Text { anchors.centerIn: parent; text: "Hello"; color: "white"; font.pixelSize: 40 }
    Rectangle {
        width: 200
        height: 200
        gradient: Gradient { GradientStop { position: 0; color: "red" } GradientStop { position: 1; color: "blue" } }
    }
    Timer { interval: 200; repeat: true; running: Qt.application.arguments[1] === "ticking" }
}
