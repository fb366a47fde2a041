pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Toasts, floating above everything at the bottom of the window.
Item {
    id: stage

    required property Toast toast

    containmentMask: column

    Column {
        id: column
        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom }
        spacing: Theme.s2

        Repeater {
            model: stage.toast.messages

            MessageBar {
                required property ModelessMessageDataSource item
                anchors.horizontalCenter: parent?.horizontalCenter
                width: Math.min(implicitWidth, stage.width - 2 * Theme.pageMargin)
                floating: true
                message: item
            }
        }
    }
}
