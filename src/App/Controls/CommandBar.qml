pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Controls.Basic
import Tavu.App

// The commands of a page: symbols at the end of its heading, or, in a narrow window, a bar with names
// along the bottom. What is needed rarely, and what finds no room there, waits in the menu behind the dots.
Rectangle {
    id: bar

    property list<Action> commands
    property list<Action> narrowCommands       // where the page's own actions move into the bar
    property list<Action> more

    readonly property var all: actionsOf(Theme.narrow && narrowCommands.length > 0 ? narrowCommands : commands)
    readonly property var inView: Theme.narrow ? all.slice(0, 4) : all
    readonly property var hidden: all.slice(inView.length).concat(actionsOf(more))
    readonly property int shown: inView.length + (hidden.length > 0 ? 1 : 0)

    function actionsOf(list: var): var {
        const actions = []
        for (let i = 0; i < list.length; ++i)
            actions.push(list[i])
        return actions
    }

    implicitWidth: row.width
    implicitHeight: Theme.narrow ? 64 : Theme.control
    color: Theme.narrow ? Theme.surface : "transparent"

    component Command: ActionButton {
        display: Theme.narrow ? AbstractButton.TextUnderIcon : AbstractButton.IconOnly
        flat: true
        implicitWidth: Theme.control
        implicitHeight: Theme.narrow ? 64 : Theme.control
        leftPadding: 0
        rightPadding: 0
        spacing: 5
        ringGap: Theme.narrow ? -3 : 3
        font: Theme.narrow ? Theme.badge : Theme.label
    }

    Row {
        id: row

        Repeater {
            model: bar.inView

            Command {
                required property Action modelData
                width: Theme.narrow ? bar.width / bar.shown : implicitWidth
                glyph: modelData.icon.name
                text: modelData.text
                enabled: modelData.enabled
                foreground: modelData.checked ? Theme.accent : Theme.text
                onClicked: modelData.trigger()
            }
        }
        Command {
            id: dots
            width: Theme.narrow ? bar.width / bar.shown : implicitWidth
            glyph: "three-dots"
            text: qsTr("More")
            visible: bar.hidden.length > 0
            onClicked: menu.open()

            ActionMenu { id: menu; x: dots.width - width; y: Theme.narrow ? -height : dots.height; actions: bar.hidden }
        }
    }
}
