pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The settings: the list of sections at the side or, in a narrow window, above, and the content of the selected
// section.
SidePanel {
    id: panel

    readonly property PreferencesPageDataSource settings: popup.dataSource as PreferencesPageDataSource

    implicitWidth: 800

    KeyboardScroller {
        anchors { left: parent.left; top: parent.top; bottom: parent.bottom }
        width: list.width + 2 * list.x
        visible: !Theme.narrow
        flickableDirection: Flickable.VerticalFlick
        contentHeight: list.height + Theme.s3
        interactive: contentHeight > height            // in a low window
        clip: interactive
        Keys.onDownPressed: event => {                 // the last section would lead to the content beside it
            TwoDimensionalKeyboardNavigation.Move(list, event.key)
            event.accepted = true
        }

        Column {
            id: list
            x: Theme.s3
            width: 208 * Theme.textScale
            spacing: 2

            Repeater {
                model: panel.settings.sections

                NavEntry {
                    required property SettingsFlyoutDataSourceBase item
                    required property int index
                    width: list.width
                    glyph: item.glyph
                    text: item.header
                    chosen: panel.settings.selectedIndex === index
                    onClicked: panel.settings.selectedIndex = index
                    Keys.onPressed: event => {
                        if (event.key !== (mirrored ? Qt.Key_Left : Qt.Key_Right))
                            return
                        panel.settings.selectedIndex = index;
                        (shown.item as PreferencesContent).enter(event)
                    }
                    Component.onCompleted: if (chosen && visible) forceActiveFocus(Qt.PopupFocusReason)
                }
            }
        }
    }
    Timer {
        id: revealing
        interval: 0                            // once the tabs have their places
        onTriggered: tabs.reveal(row.children[panel.settings.selectedIndex])
    }
    KeyboardScroller {
        id: tabs
        anchors { left: parent.left; right: parent.right; top: parent.top }
        height: Theme.control + Theme.s5
        visible: Theme.narrow
        flickableDirection: Flickable.HorizontalFlick
        contentWidth: row.width + 2 * row.x
        clearance: Theme.s7
        onLastChanged: revealing.restart()             // the width has changed

        Row {
            id: row
            x: Theme.s1
            y: Theme.s1

            Repeater {
                model: panel.settings.sections

                TabPill {
                    required property SettingsFlyoutDataSourceBase item
                    required property int index
                    text: item.header
                    checked: panel.settings.selectedIndex === index
                    activeFocusOnTab: true             // Tab moves from one to the next
                    onCheckedChanged: if (checked) revealing.restart()
                    onClicked: panel.settings.selectedIndex = index
                    Component.onCompleted: if (checked && visible) forceActiveFocus(Qt.PopupFocusReason)
                }
            }
        }
    }
    // Fades the row of tabs at an edge beyond which there are more.
    Rectangle {
        id: edges

        readonly property color clear: Qt.alpha(Theme.surface, 0)
        readonly property real reach: tabs.clearance / width

        anchors.fill: tabs
        visible: tabs.visible
        gradient: Gradient {
            orientation: Gradient.Horizontal
            GradientStop { position: edges.reach / 4; color: tabs.atXBeginning ? edges.clear : Theme.surface }
            GradientStop { position: edges.reach; color: edges.clear }
            GradientStop { position: 1 - edges.reach; color: edges.clear }
            GradientStop { position: 1 - edges.reach / 4; color: tabs.atXEnd ? edges.clear : Theme.surface }
        }
    }
    Loader {
        id: shown
        readonly property SettingsFlyoutDataSourceBase section: panel.settings.selected
        anchors {
            fill: parent
            leftMargin: Theme.narrow ? 0 : list.width + Theme.pageMargin
            topMargin: Theme.narrow ? tabs.height : 0
        }
        onSectionChanged: setSource(section.view, { section: section })
        // From every line, the key for the way back leads to the section in the list, unless a control uses it.
        Keys.onPressed: event => {
            const isBack = event.key === (LayoutMirroring.enabled ? Qt.Key_Right : Qt.Key_Left)
            event.accepted = isBack && !Theme.narrow && !(event.modifiers & ~Qt.KeypadModifier)
            if (event.accepted && !TwoDimensionalKeyboardNavigation.Move(shown, event.key))
                list.children[panel.settings.selectedIndex].forceActiveFocus(Qt.BacktabFocusReason)
        }
    }
}
