pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// Shows the current question of `Dialogs` above everything else. The button of the suggested answer has the focus.
Item {
    id: stage

    required property Dialogs dialogs
    readonly property MessageDialog question: dialogs.current

    property Popup view                        // made on demand: most runs ask nothing

    onQuestionChanged: {
        if (question && !view) view = dialog.createObject(stage) as Popup
        if (question) view.open(); else view?.close()
    }

    Component {
        id: dialog

        Popup {
            id: popup

            property Item focusBefore

            parent: stage
            anchors.centerIn: parent
            width: Math.min(480, stage.width - 2 * Theme.s4)
            implicitHeight: contentHeight
            padding: 0
            z: 2                                   // above every other popup
            modal: true
            focus: true
            closePolicy: Popup.NoAutoClose
            background: null
            Overlay.modal: Rectangle { color: Qt.rgba(0.02, 0.025, 0.035, 0.62) }

            Component.onCompleted: contentItem.parent.Accessible.name = Qt.binding(() => stage.question?.title ?? "")
            onAboutToShow: focusBefore = stage.Window.activeFocusItem
            onClosed: InputMode.ReturnFocus(focusBefore)

            // A popup that closes below this dialog, or a page that loads meanwhile, takes the focus. The dialog takes
            // it back, and returns it there when it closes.
            readonly property Item focused: stage.Window.activeFocusItem
            onFocusedChanged: {
                const own = contentItem.parent
                let part = focused
                while (part && part !== own && part !== Overlay.overlay && !(part instanceof PageHost))
                    part = part.parent
                if (!stage.question || !focused || part === own)
                    return
                if (part) focusBefore = focused
                Qt.callLater(forceActiveFocus, Qt.PopupFocusReason)
            }

            contentItem: PopupFrame {
                isBrief: true
                heading: stage.question ? stage.question.title : ""
                focus: true
                Keys.onEscapePressed: if (stage.question) stage.question.Answer(-1)
                Keys.onPressed: event =>
                    event.accepted = TwoDimensionalKeyboardNavigation.Move(popup.contentItem, event.key)
                buttons: Repeater {
                    model: stage.question ? stage.question.commands : []
                    ActionButton {
                        required property int index
                        required property string modelData
                        readonly property bool destroys: index === stage.question?.destructiveCommand
                        readonly property bool isDefault: index === stage.question?.defaultCommand
                        text: modelData
                        flat: !isDefault
                        foreground: destroys ? Theme.danger : Theme.text
                        focus: isDefault
                        onClicked: stage.question.Answer(index)
                        Component.onCompleted: if (focus) forceActiveFocus(Qt.PopupFocusReason)
                    }
                }

                PlainText {
                    width: parent.width
                    bottomPadding: Theme.s2
                    text: stage.question ? stage.question.content : ""
                    font: Theme.body
                    color: Theme.textSoft
                    lineHeight: 1.35
                    wrapMode: Text.Wrap
                    horizontalAlignment: Text.AlignLeft
                }
            }
        }
    }
}
