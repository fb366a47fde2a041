pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// The commands of a page: symbols at the end of its heading, or, in a narrow window, a bar with names along the bottom.
// Commands that are needed rarely or find no room are in the menu behind the dots.
Rectangle {
    id: bar

    property list<Command> commands
    property list<Command> narrowCommands      // come first in a narrow window
    property list<Command> more

    readonly property var all: Theme.narrow
        ? toArray(narrowCommands).concat(toArray(commands).filter(command => !command.isHiddenInNarrowWindow))
        : toArray(commands)
    readonly property var allShown: all.filter(command => !command.isHidden)
    readonly property var inView: Theme.narrow ? allShown.slice(0, isCrowded ? 3 : 4) : allShown
    readonly property var rest: allShown.slice(inView.length).concat(toArray(more).filter(command => !command.isHidden))
    // Deleting comes last.
    readonly property var behindDots: rest.filter(command => !isDelete(command)).concat(rest.filter(isDelete))
    readonly property int shown: inView.length + (behindDots.length > 0 ? 1 : 0)

    // In a narrow window all buttons have the same width or, when one of the names does not fit into it, the same gaps
    // between the names. Names that are too long together have two lines. Those need some width, so one command less is
    // in view where five buttons would not have it.
    readonly property real share: width / shown
    readonly property var names: Theme.narrow ? widthsOf(inView, behindDots.length > 0) : []
    readonly property bool isTight: names.some(name => name + Theme.s2 > share)
    readonly property real gap: gapBetween(names)
    readonly property bool isWrapped: gap < Theme.s1
    readonly property bool isCrowded: width < 5 * 88 && allShown.length > 3 &&
        (allShown.length > 4 || toArray(more).some(command => !command.isHidden)) &&
        gapBetween(widthsOf(allShown.slice(0, 4), true)) < Theme.s1
    readonly property real narrowHeight: Math.max(64, 30 + (isWrapped ? 2 : 1) * metrics.height)

    function widthsOf(commands: var, withDots: bool): var {
        return commands.map(command => command.text).concat(withDots ? [dots.text] : [])
            .map(text => metrics.advanceWidth(text))
    }
    function gapBetween(names: var): real {
        return (width - names.reduce((sum, name) => sum + name, 0)) / names.length
    }
    function isDelete(command: Command): bool { return command.name === "delete" }
    function toArray(list: var): var {
        const commands = []
        for (let i = 0; i < list.length; ++i)
            commands.push(list[i])
        return commands
    }
    function toggleMore() {
        if (dots.menu?.opened)
            dots.menu.close()
        else if (dots.visible)
            dots.openMenu()
    }
    function trigger(command: Command, button: Item) {
        TavuMetricsBehavior.reportClick(command.name)
        command.triggered(button.mapToItem(null, 0, 0, button.width, button.height))
    }

    implicitWidth: row.width
    implicitHeight: Theme.narrow ? narrowHeight : Theme.control
    color: Theme.narrow ? Theme.surface : "transparent"

    component BarButton: ActionButton {
        display: Theme.narrow ? AbstractButton.TextUnderIcon : AbstractButton.IconOnly
        flat: true
        width: !Theme.narrow ? implicitWidth
            : bar.isTight && !bar.isWrapped ? implicitContentWidth + bar.gap : bar.share
        implicitWidth: Theme.control
        implicitHeight: Theme.narrow ? bar.narrowHeight : Theme.control
        leftPadding: Theme.narrow ? Theme.s1 / 2 : 0
        rightPadding: leftPadding
        spacing: bar.isWrapped ? 2 : 5
        lines: bar.isWrapped ? 2 : 1
        ringGap: Theme.narrow ? -3 : 3
        font: Theme.narrow ? Theme.badge : Theme.label
    }

    FontMetrics {
        id: metrics
        font: Theme.badge
    }
    Row {
        id: row

        // One button for each command, visible or not, so that the others stay the same objects when one is hidden.
        // When a page is closed, its commands may be deleted a moment before their buttons.
        Repeater {
            model: bar.all

            BarButton {
                id: button
                required property Command modelData
                readonly property bool isMain: Theme.narrow && modelData !== null && modelData === bar.narrowCommands[0]
                objectName: modelData?.name ?? ""
                visible: bar.inView.includes(modelData)
                glyph: modelData?.glyph ?? ""
                text: modelData?.text ?? ""
                toolTip: round ? modelData?.toolTip ?? "" : ""
                // A button that hides itself must hand the focus on, and Qt would take the focus from a disabled one
                // before.
                enabled: modelData !== null && (modelData.isEnabled || modelData.isHidden)
                foreground: modelData?.isToggled || isMain ? Theme.accent : Theme.text
                onClicked: bar.trigger(modelData, button)
            }
        }
        BarButton {
            id: dots
            glyph: "three-dots"
            text: qsTr("More")
            visible: bar.behindDots.length > 0
            onClicked: openMenu()

            property ActionMenu menu               // made on demand, so that pages show sooner
            function openMenu() {
                if (!menu)
                    menu = menuComponent.createObject(dots) as ActionMenu
                menu.open()
            }
            Component {
                id: menuComponent

                ActionMenu {
                    x: dots.mirrored ? 0 : dots.width - width
                    y: Theme.narrow ? -height : dots.height
                    commands: bar.behindDots
                    onCommandChosen: command => bar.trigger(command, dots)
                }
            }
        }
    }
}
