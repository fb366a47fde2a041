pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// Shows what is new, one item after the other, in a corner of the desktop. A click opens Tavu; the tile can be dragged
// away.
ApplicationWindow {
    id: window

    required property TileDataSource tile
    /// The area of the screen without the desktop's panels.
    required property rect place
    readonly property int count: tile.notifications.length
    property int turn: 0
    readonly property string shownTitle: count ? tile.notifications[turn % count].title : ""

    width: 310
    height: 310
    x: place.right - width - Theme.s5
    y: place.bottom - height - Theme.s5
    visible: true
    title: qsTr("New on Tavu")
    color: Theme.ink
    flags: Qt.Window | Qt.FramelessWindowHint
    font: Theme.body

    LayoutMirroring.enabled: Desktop.isRightToLeft
    LayoutMirroring.childrenInherit: true

    Binding { target: Theme; property: "textScale"; value: Desktop.textScale }
    Binding { target: Theme; property: "reducedMotion"; value: Desktop.reducedMotion }
    Binding { target: Theme; property: "highContrast"; value: Desktop.highContrast }
    Timer { interval: 8000; repeat: true; running: window.visible && window.count > 1; onTriggered: ++window.turn }

    AbstractButton {
        id: face
        anchors.fill: parent
        focus: true
        text: window.shownTitle || qsTr("Open Tavu")
        Accessible.description: qsTr("Opens Tavu")
        Accessible.name: text
        Keys.onReturnPressed: window.tile.OpenTavu()
        Keys.onEnterPressed: window.tile.OpenTavu()
        onClicked: window.tile.OpenTavu()

        Column {
            anchors.centerIn: parent
            spacing: Theme.s4
            visible: !window.count

            Logo {
                anchors.horizontalCenter: parent.horizontalCenter
                height: 48
                visible: hint.height + 2 * height < window.height  // large text takes all the room
            }
            PlainText {
                id: hint
                width: window.width - 2 * Theme.s5
                text: qsTr("What’s new on your account’s servers appears here.")
                font: Theme.caption
                color: Theme.textSoft
                wrapMode: Text.Wrap
                horizontalAlignment: Text.AlignHCenter
            }
        }
        Repeater {
            model: window.tile.notifications

            Item {
                id: notification

                required property var modelData
                required property int index

                anchors.fill: parent
                opacity: index === window.turn % window.count ? 1 : 0
                visible: opacity > 0

                Behavior on opacity { NumberAnimation { duration: Theme.slow } }

                Image {
                    anchors.fill: parent
                    source: notification.modelData.picture
                    sourceSize { height: window.height * Screen.devicePixelRatio }
                    fillMode: Image.PreserveAspectCrop
                    asynchronous: true
                }
                Rectangle {
                    // Large text begins higher. Its first line is in the middle of the gradient then.
                    anchors { fill: parent; topMargin: Math.min(parent.height / 3, 2 * heading.y - parent.height) }
                    gradient: Gradient {
                        GradientStop { position: 0; color: "transparent" }
                        GradientStop { position: 1; color: Theme.ink }
                    }
                }
                InnerText {
                    id: heading
                    anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: Theme.s4 }
                    text: notification.modelData.title
                    font: Theme.title
                    color: Theme.text
                    wrapMode: Text.Wrap
                    maximumLineCount: 3
                    elide: Text.ElideRight
                }
            }
        }
    }
    // Begins one move for each press: a DragHandler would begin another one when the desktop releases the pointer.
    MouseArea {
        id: grip

        property point start
        property bool isMoving

        anchors.fill: parent
        hoverEnabled: true
        onPressed: mouse => {
            start = Qt.point(mouse.x, mouse.y)
            isMoving = false
        }
        onPositionChanged: mouse => {
            const way = Math.max(Math.abs(mouse.x - start.x), Math.abs(mouse.y - start.y))
            if (!pressed || isMoving || way < Qt.styleHints.startDragDistance)
                return
            isMoving = true
            window.startSystemMove()
        }
        onClicked: if (!isMoving) window.tile.OpenTavu()
    }
    Rectangle { anchors.fill: parent; color: "transparent"; border { width: 1; color: Theme.hairline } }
    StateLayer { control: face; radius: 0; gap: -3 }
    IconButton {
        anchors { top: parent.top; right: parent.right; margins: Theme.s2 }
        implicitHeight: 36
        glyph: "x-lg"
        glyphSize: 14
        text: qsTr("Close")
        opacity: grip.containsMouse || hovered || activeFocus && Theme.keyboardInUse ? 1 : 0
        onClicked: window.close()

        Rectangle { anchors.fill: parent; z: -1; radius: height / 2; color: Theme.scrim }
    }
}
