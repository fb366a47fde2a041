pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// A menu at the button that opened it: choices out of a list, then commands, then actions, then what stands inside it,
// other menus too. Whatever is checked carries a tick. There is no limit to the entries: the menu scrolls.
Menu {
    id: menu

    property var actions: []
    property var commands: []      // as C++ makes them
    property var choices: []       // a list of view-models, or an array
    property string textRole       // the property with a choice's text; without it the choice is the text
    property string checkedRole    // the property that says whether it is the present choice

    // It lies above everything, and must not stay there when its button is hidden.
    readonly property bool isButtonVisible: parent?.visible ?? true
    onIsButtonVisibleChanged: if (!isButtonVisible) close()

    signal chosen(var choice)
    signal commandChosen(Command command)

    dim: !(parent instanceof MenuItem)         // a menu in a menu leaves the presses beside it to the outer one
    Overlay.modeless: PressBeside {}
    Component.onDestruction: close()           // or what takes the presses would stay behind

    implicitWidth: contentWidth + leftPadding + rightPadding
    implicitHeight: contentHeight + topPadding + bottomPadding
    contentWidth: widest()
    margins: Theme.s2
    overlap: 1
    padding: Theme.s2
    background: Card {}
    delegate: MenuLine {}
    onAboutToShow: if (Theme.keyboardInUse) currentIndex = firstLine()
    onVisibleChanged: if (visible) showFirstLine(contentItem as ListView)

    function widest(): real {
        let width = 0
        for (let i = 0; i < count; ++i)
            width = Math.max(width, itemAt(i).implicitWidth)
        return width
    }

    // Where the keyboard begins: at the present choice.
    function firstLine(): int {
        let first = -1
        for (let i = 0; i < count; ++i) {
            const line = itemAt(i)
            if (line.enabled && line.chosen)
                return i
            if (line.enabled && first < 0)
                first = i
        }
        return first
    }

    // The first that can be chosen from here on, downwards or upwards.
    function nextLine(line: int, step: int): int {
        while (itemAt(line) && !itemAt(line).enabled)
            line += step
        return itemAt(line) ? line : currentIndex
    }

    function showFirstLine(lines: ListView) {
        lines.forceLayout()
        lines.positionViewAtIndex(firstLine(), ListView.Contain)
    }

    contentItem: ListView {
        focus: true                     // for the keys below, also while no line has it
        implicitHeight: contentHeight
        model: menu.contentModel
        currentIndex: menu.currentIndex
        interactive: contentHeight > height
        keyNavigationEnabled: false     // the menu skips what is disabled
        clip: interactive
        highlightMoveDuration: 0
        boundsBehavior: Flickable.StopAtBounds
        ScrollBar.vertical: CardScrollBar { card: menu.contentItem.parent }

        // As in every list. The arrows are the menu's own.
        Keys.onPressed: event => {
            const last = menu.count - 1, page = Math.floor(height / Theme.control)
            event.accepted = true
            switch (event.key) {
            case Qt.Key_Home: menu.currentIndex = menu.nextLine(0, 1); break
            case Qt.Key_End: menu.currentIndex = menu.nextLine(last, -1); break
            case Qt.Key_PageUp: menu.currentIndex = menu.nextLine(Math.max(0, menu.currentIndex - page), 1); break
            case Qt.Key_PageDown: menu.currentIndex = menu.nextLine(Math.min(last, menu.currentIndex + page), -1); break
            default: event.accepted = false
            }
        }
    }

    Repeater {
        model: menu.choices

        MenuLine {
            required property var modelData
            text: menu.textRole ? modelData[menu.textRole] : modelData
            chosen: menu.checkedRole !== "" && modelData[menu.checkedRole] === true
            onTriggered: menu.chosen(modelData)
        }
    }
    // A page that goes may take its commands along a moment before their lines.
    Repeater {
        model: menu.commands

        MenuLine {
            required property Command modelData
            objectName: modelData?.name ?? ""
            icon.name: modelData?.glyph ?? ""
            text: modelData?.text ?? ""
            enabled: modelData?.isEnabled ?? false
            chosen: modelData?.isToggled ?? false
            beginsGroup: modelData?.beginsGroup ?? false
            onTriggered: menu.commandChosen(modelData)
        }
    }
    Repeater {
        model: menu.actions

        MenuLine {
            required property Action modelData
            action: modelData
        }
    }

    enter: Transition { NumberAnimation { property: "opacity"; from: 0; to: 1; duration: Theme.quick } }
    exit: null     // the next key is for the button again
}
