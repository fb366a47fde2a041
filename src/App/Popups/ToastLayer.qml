pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Toasts, floating above everything at the bottom of the window, one after the other.
Item {
    id: stage

    required property Toast toast

    containmentMask: column

    Column {
        id: column
        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom }

        Repeater {
            model: stage.toast.messages

            MessageBar {
                required property ModelessMessageDataSource item
                required property int index
                visible: index === 0
                anchors.horizontalCenter: parent?.horizontalCenter
                width: Math.min(implicitWidth, stage.width - 2 * Theme.pageMargin)
                floating: true
                message: item
            }
        }
    }
}
