pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// What goes on in the background, in panes.
FocusScope {
    id: status

    required property StatusPage page
    required property StatusPageDataSource dataSource
    readonly property bool showsFailure: true      // in the pane that failed

    Tabs {
        id: tabs

        property bool isReady: false
        Component.onCompleted: isReady = true

        anchors { left: parent.left; right: parent.right; top: parent.top; topMargin: Theme.s1 }
        currentIndex: status.dataSource.selectedIndex
        onCurrentIndexChanged: if (isReady) status.dataSource.selectedIndex = currentIndex

        Repeater {
            model: status.dataSource.panes
            TabPill { required property StatusPane item; text: item.title }
        }
    }
    Loader {
        readonly property StatusPane pane: status.dataSource.selected

        anchors { fill: parent; topMargin: Theme.control + Theme.s1 }
        focus: true
        onPaneChanged: setSource(pane.view, { page: status.page, dataSource: pane })
    }
}
