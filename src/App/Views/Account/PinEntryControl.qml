pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Four cells for the digits of a PIN, which are shown as dots. The next digit goes into the cell with the focus ring,
// whichever cell was clicked.
FocusScope {
    id: control

    property string pin                 // what is typed so far
    property bool isReadOnly: false
    property bool isWrong: false        // shakes the cells

    signal typed(string pin)

    implicitWidth: cells.width
    implicitHeight: cells.height
    onIsWrongChanged: if (isWrong) no.restart()

    Row {
        id: cells
        spacing: Theme.s4
        LayoutMirroring.enabled: false         // digits run from left to right in all languages
        transform: Translate { id: shift }

        Repeater {
            model: 4

            Rectangle {
                id: cell
                required property int index
                readonly property bool isFilled: index < control.pin.length
                readonly property bool isNext: index === control.pin.length

                width: 64
                height: 76
                radius: Theme.radiusLarge
                color: Theme.glass
                border { width: control.isWrong ? 2 : 0; color: Theme.danger }

                Rectangle {
                    anchors { fill: parent; margins: -6 }
                    radius: cell.radius + 6
                    color: "transparent"
                    border { width: 3; color: Theme.focus }
                    visible: cell.isNext && input.activeFocus && !control.isReadOnly
                }
                Rectangle {
                    anchors.centerIn: parent
                    width: 18
                    height: 18
                    radius: 9
                    color: control.isWrong ? Theme.danger : Theme.text
                    scale: cell.isFilled ? 1 : 0

                    Behavior on scale { NumberAnimation { duration: Theme.quick; easing.type: Theme.arrive } }
                }
            }
        }
    }
    SequentialAnimation {
        id: no
        NumberAnimation { target: shift; property: "x"; to: -12; duration: Theme.quick / 2 }
        NumberAnimation { target: shift; property: "x"; to: 12; duration: Theme.quick }
        NumberAnimation { target: shift; property: "x"; to: -6; duration: Theme.quick }
        NumberAnimation { target: shift; property: "x"; to: 0; duration: Theme.quick }
    }

    // Takes the digits, from a keyboard on the screen too, and shows nothing itself.
    TextInput {
        id: input
        anchors.fill: parent
        text: control.pin
        focus: true
        activeFocusOnTab: true
        color: "transparent"
        cursorDelegate: Item {}
        echoMode: TextInput.NoEcho
        selectByMouse: false
        maximumLength: 4
        validator: RegularExpressionValidator { regularExpression: /[0-9]*/ }
        inputMethodHints: Qt.ImhDigitsOnly | Qt.ImhHiddenText | Qt.ImhSensitiveData
        readOnly: control.isReadOnly
        Accessible.role: Accessible.EditableText
        Accessible.name: qsTr("PIN")

        onTextEdited: control.typed(text)
        onCursorPositionChanged: cursorPosition = text.length         // the cursor is invisible, so it stays at the end
        Keys.onPressed: event => {
            const isErased = event.key === Qt.Key_Backspace && text === ""
            const isDigit = /^[0-9]$/.test(event.text)
            event.accepted = isErased || isDigit && event.isAutoRepeat          // a key that is held down counts once
        }
    }
}
