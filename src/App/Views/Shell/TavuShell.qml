import QtQuick
import QtQuick.Controls.Basic
import Tavu.App

// What stays while pages come and go: the menu, the way here, the commands, and the art behind it all.
FocusScope {
    id: shell

    required property var page
    required property TavuShellDataSource dataSource
    property bool isMenuFolded: !Theme.wide
    property bool isMenuOpen: false            // over the page, in a narrow window
    property string panel                      // beside the page: "servers"
    readonly property bool canGoBack: page.innerFrame?.canGoBack ?? false
    readonly property bool hasMenu: dataSource.isShellMenuVisible
    readonly property bool hasArt: true
    readonly property bool isLocked: page.isLocked

    function toggleMenu() {
        if (Theme.narrow) isMenuOpen = !isMenuOpen
        else isMenuFolded = !isMenuFolded
    }
    function goBack() { page.innerFrame.currentPage.GoBack() }
    // Asking again for what is shown closes it.
    function toggle(name: string) { panel = panel === name ? "" : name }

    focus: true

    Connections {
        target: shell.page.innerFrame
        function onNavigated() { shell.panel = ""; shell.isMenuOpen = false }
    }

    Backdrop { anchors { fill: parent; topMargin: -Theme.titleBar } source: shell.dataSource.backgroundArt || Theme.sessionBackground }

    NavPane {
        id: menu
        anchors { left: parent.left; top: parent.top; bottom: parent.bottom }
        width: Theme.narrow || !shell.hasMenu ? 0 : shell.isMenuFolded ? 76 : 232
        visible: width > 0
        dataSource: shell.dataSource
        onServersRequested: shell.toggle("servers")
    }

    Item {
        id: header
        anchors { left: menu.right; right: parent.right; top: parent.top; leftMargin: Theme.pageMargin; rightMargin: Theme.narrow ? Theme.s1 : Theme.s5 }
        height: visible ? 56 : 0
        visible: shell.hasMenu && shell.dataSource.trail.length > 0

        Trail {
            anchors { left: parent.left; verticalCenter: parent.verticalCenter }
            places: shell.dataSource.trail
            onChosen: place => shell.dataSource.GoToBreadcrumb(place)
        }
    }
    CommandBar {
        id: bar
        anchors { right: parent.right; rightMargin: Theme.narrow ? 0 : Theme.s5 }
        y: Theme.narrow ? parent.height - height : (header.height - height) / 2
        width: Theme.narrow ? parent.width : implicitWidth
        z: 1
        visible: header.visible
        commands: Action { icon.name: "arrow-repeat"; text: qsTr("Refresh"); onTriggered: shell.page.RefreshPage() }
    }

    Item {
        id: area
        anchors { left: menu.right; right: parent.right; top: header.bottom; bottom: parent.bottom; bottomMargin: Theme.narrow && bar.visible ? bar.height : 0 }
        clip: true                             // rows scroll away under the edge of the menu

        PageHost { id: host; anchors.fill: parent; frame: shell.page.innerFrame; focus: true; visible: !warning.visible }
        BusyLine { anchors { left: parent.left; right: parent.right; top: parent.top } running: shell.dataSource.pageState === "Loading" || shell.dataSource.pageState === "Refreshing" }

        Column {
            id: warning
            anchors.centerIn: parent
            width: Math.min(420, parent.width - 2 * Theme.pageMargin)
            spacing: Theme.s3
            visible: shell.dataSource.pageState === "NoConnection" && shell.dataSource.isMainPage
            onVisibleChanged: if (visible) refresh.forceActiveFocus(Qt.OtherFocusReason); else host.forceActiveFocus(Qt.OtherFocusReason)

            Icon { anchors.horizontalCenter: parent.horizontalCenter; glyph: "wifi-off"; size: 40; color: Theme.textFaint }
            PlainText {
                width: parent.width
                text: shell.dataSource.primaryServer ? qsTr("%1 can’t be reached").arg(shell.dataSource.primaryServer.name) : qsTr("No server found")
                font: Theme.title
                color: Theme.text
                wrapMode: Text.Wrap
                horizontalAlignment: Text.AlignHCenter
            }
            PlainText {
                width: parent.width
                bottomPadding: Theme.s3
                text: qsTr("It may be asleep, or this device is offline.")
                font: Theme.body
                color: Theme.textSoft
                wrapMode: Text.Wrap
                horizontalAlignment: Text.AlignHCenter
            }
            ActionButton { id: refresh; anchors.horizontalCenter: parent.horizontalCenter; text: qsTr("Refresh"); onClicked: shell.page.RefreshPage() }
        }
    }

    // The menu of a narrow window lies over the page.
    Item {
        anchors.fill: parent
        visible: Theme.narrow && shell.hasMenu && drawer.x > -drawer.width
        z: 2

        Rectangle { anchors.fill: parent; color: Theme.scrim; opacity: 1 + drawer.x / drawer.width; TapHandler { onTapped: shell.isMenuOpen = false } }
        Rectangle {
            id: drawer
            width: Math.min(280, shell.width - Theme.s7)
            height: parent.height
            x: shell.isMenuOpen ? 0 : -width
            color: Theme.surface

            Behavior on x { NumberAnimation { duration: Theme.calm; easing.type: Theme.travel } }
            NavPane { anchors.fill: parent; dataSource: shell.dataSource; onServersRequested: { shell.isMenuOpen = false; shell.toggle("servers") } }
        }
    }

    Loader {
        anchors { fill: parent; topMargin: -Theme.titleBar }
        z: 3
        active: shell.panel === "servers"
        focus: active
        sourceComponent: ServerPicker { dataSource: shell.dataSource; onClosed: shell.panel = "" }   // qmllint disable unqualified
    }
}
