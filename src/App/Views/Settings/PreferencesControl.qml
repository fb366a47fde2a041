pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The settings: their sections at the side or, in a narrow window, above, and what is in the one that was chosen.
SidePanel {
    id: panel

    readonly property PreferencesPageDataSource settings: popup.dataSource as PreferencesPageDataSource

    implicitWidth: 800

    Column {
        id: list
        anchors { left: parent.left; leftMargin: Theme.s3; top: parent.top; topMargin: Theme.s2 }
        width: 208
        spacing: 2
        visible: !Theme.narrow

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
                Component.onCompleted: if (chosen && visible) forceActiveFocus(Qt.PopupFocusReason)
            }
        }
    }
    Tabs {
        id: tabs
        anchors { left: parent.left; right: parent.right; top: parent.top }
        visible: Theme.narrow
        labels: panel.settings.names
        currentIndex: panel.settings.selectedIndex
        onCurrentIndexChanged: if (visible) panel.settings.selectedIndex = currentIndex
    }
    Loader {
        readonly property SettingsFlyoutDataSourceBase section: panel.settings.selected
        anchors {
            fill: parent
            leftMargin: Theme.narrow ? 0 : list.width + 2 * Theme.s3
            topMargin: Theme.narrow ? tabs.height + Theme.s3 : Theme.s2
        }
        onSectionChanged: setSource(section.view, { section: section })
    }
}
