pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// A menu at the button that opened it: choices out of a list, then commands, then actions, then the items declared
// inside it, submenus included. Checked lines have a tick. A long menu scrolls.
Menu {
    id: menu

    property var actions: []
    property var commands: []      // Command objects
    property var choices: []       // a list of view-models, or an array
    property string textRole       // the property with a choice's text; without it the choice is the text
    property string checkedRole    // the property that says whether this choice is the current one

    // The menu lies above everything, so it must close when its button is hidden.
    readonly property bool isButtonVisible: parent?.visible ?? true
    onIsButtonVisibleChanged: if (!isButtonVisible) close()

    signal chosen(var choice)
    signal commandChosen(Command command)

    dim: !(parent instanceof MenuItem)         // a submenu leaves presses outside to the outer menu
    Overlay.modeless: PressBeside {}
    Component.onDestruction: close()           // or PressBeside would stay and take all presses

    implicitWidth: contentWidth + leftPadding + rightPadding
    implicitHeight: contentHeight + topPadding + bottomPadding
    contentWidth: Math.ceil(widest())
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

    // The line where the keyboard begins: the current choice, else the first enabled line.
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

    // The first enabled line from this one on, downwards or upwards.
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
        focus: true                     // for the keys below, also while no line has the focus
        implicitHeight: contentHeight
        model: menu.contentModel
        currentIndex: menu.currentIndex
        interactive: contentHeight > height
        keyNavigationEnabled: false     // the menu skips what is disabled
        clip: interactive
        highlightMoveDuration: 0
        boundsBehavior: Flickable.StopAtBounds
        ScrollBar.vertical: CardScrollBar { card: menu.contentItem.parent }

        // These keys work as in every list. Qt's menu itself handles the arrows.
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
    // When a page is closed, its commands may be deleted a moment before their lines.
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
            Accessible.name: modelData?.toolTip ?? ""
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
    exit: null     // closes at once, so that the next key reaches the button
}
