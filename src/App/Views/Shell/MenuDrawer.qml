pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The menu of a narrow window, which lies over the page. A swipe opens it from the edge, and closes it.
Item {
    id: cover

    required property TavuShellDataSource dataSource
    property bool open: false
    readonly property bool isMirrored: LayoutMirroring.enabled
    readonly property bool isShown: open || drawer.way > 0
    readonly property bool isNarrow: Theme.narrow
    property NavPane pane
    readonly property bool isSearching: pane?.isSearching ?? false

    signal toggled
    signal searched
    signal serversRequested
    signal settingsRequested
    signal accountRequested

    onOpenChanged: InputMode.TakeSecondPress()

    function takeKeyboard() { pane.takeKeyboard() }

    function takeSearchBox() { pane.takeSearchBox() }

    width: isShown ? parent.width : Theme.s4
    // Created only when the window is narrow for the first time: it has as many items as the menu beside the page.
    onIsNarrowChanged: if (isNarrow && !pane) pane = menu.createObject(drawer) as NavPane
    Keys.onEscapePressed: event => {           // from the search box, whose keys never reach the shortcuts
        event.accepted = open
        if (open)
            toggled()
    }

    DragHandler {
        id: swipe
        property real way: 0
        property real speed: 0                 // in pixels a second
        target: null
        yAxis.enabled: false
        onActiveTranslationChanged: {
            if (!active)
                return
            way = cover.isMirrored ? -activeTranslation.x : activeTranslation.x
            speed = cover.isMirrored ? -centroid.velocity.x : centroid.velocity.x
        }
        onActiveChanged: {
            if (active)
                return
            const opens = Math.abs(speed) >= 100 ? speed > 0 : drawer.way > drawer.width / 2
            way = 0
            if (opens !== cover.open)
                cover.toggled()
        }
    }
    MouseArea {
        anchors.fill: parent
        // While the menu is shown, the page below gets nothing of the pointer; the shell takes the extra buttons.
        acceptedButtons: cover.isShown ? Qt.LeftButton | Qt.RightButton | Qt.MiddleButton : Qt.LeftButton
        hoverEnabled: cover.isShown
        onClicked: mouse => { if (cover.open && mouse.button === Qt.LeftButton) cover.toggled() }
        onWheel: wheel => wheel.accepted = cover.isShown
    }
    Rectangle { anchors.fill: parent; color: Theme.scrim; opacity: drawer.way / drawer.width }
    Rectangle {
        id: drawer
        // How many pixels of it are visible.
        property real way: Math.max(0, Math.min((cover.open ? width : 0) + swipe.way, width))
        width: 280
        height: parent.height
        x: cover.isMirrored ? cover.width - way : way - width
        visible: cover.isShown
        color: Theme.surface

        Behavior on way { enabled: !swipe.active; NumberAnimation { duration: Theme.calm; easing.type: Theme.travel } }
    }
    Component {
        id: menu

        NavPane {
            anchors.fill: parent
            dataSource: cover.dataSource
            onSearched: cover.searched()
            onSectionChosen: if (cover.open) cover.toggled()
            onServersRequested: cover.serversRequested()
            onSettingsRequested: cover.settingsRequested()
            onAccountRequested: cover.accountRequested()
        }
    }
}
