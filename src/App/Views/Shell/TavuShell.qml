import QtQuick
import QtQuick.Controls.Basic
import Tavu.App

// What stays while pages come and go: the menu, the way here, the commands, and the art behind it all.
FocusScope {
    id: shell

    required property TavuShell page
    required property TavuShellDataSource dataSource
    readonly property PageWishes wishes: page.innerFrame?.currentPage?.wishes ?? null
    // Until the user wants it otherwise: in a window of this width, and on pages that want it folded.
    readonly property bool isWide: Theme.wide
    onIsWideChanged: { folds = !isWide; foldsForItems = true }
    property bool folds: !Theme.wide
    property bool foldsForItems: true
    readonly property bool isMenuFolded: wishes?.menu === PageWishes.Folded ? foldsForItems : folds
    readonly property bool canGoBack: page.innerFrame?.canGoBack ?? false
    readonly property bool hasMenu: wishes?.menu !== PageWishes.Hidden
    readonly property bool hasArt: true
    readonly property bool isLocked: page.isLocked
    readonly property string pageState: dataSource.refresh.pageState

    // The menu of a narrow window takes the keyboard, and gives it back.
    readonly property bool isCovered: page.isMenuOpen
    property Item focusBefore
    onIsCoveredChanged: {
        if (isCovered)
            return
        start.focus = true                     // no more what is hidden now
        if (focusBefore?.visible)
            focusBefore.forceActiveFocus(Qt.PopupFocusReason)
    }
    // Where the keyboard begins. It is not taken from what lies over the page, popups included.
    readonly property Item start: (warning.visible ? warning : host) as Item
    onStartChanged: if (!isCovered) start.focus = true

    function toggleMenu() {
        if (!Theme.narrow) {
            if (wishes?.menu === PageWishes.Folded)
                foldsForItems = !foldsForItems
            else
                folds = !folds
            return
        }
        if (!isCovered) focusBefore = Window.activeFocusItem
        page.isMenuOpen = !page.isMenuOpen
        if (page.isMenuOpen) drawer.takeKeyboard()
    }
    function goBack() { page.OnBackPress() }

    // An arrow key that was not used leads on within this part of the window, or else to what is nearest in the next.
    function walk(event: KeyEvent, part: Item, next: Item) {
        const go = where => where !== null && TwoDimensionalKeyboardNavigation.Move(where, event.key)
        event.accepted = !(event.modifiers & ~Qt.KeypadModifier) && (go(part) || go(next))
    }
    // To where the keyboard was there.
    function returnToPage() { host.forceActiveFocus(Qt.OtherFocusReason) }
    function isSideways(event: KeyEvent): bool { return event.key === Qt.Key_Left || event.key === Qt.Key_Right }

    focus: true

    // The extra buttons of a mouse.
    TapHandler { acceptedButtons: Qt.BackButton; gesturePolicy: TapHandler.WithinBounds; onTapped: shell.page.OnBackPress() }
    TapHandler { acceptedButtons: Qt.ForwardButton; gesturePolicy: TapHandler.WithinBounds; onTapped: shell.page.OnForwardPress() }

    Backdrop { anchors { fill: parent; topMargin: -Theme.titleBar } source: shell.wishes?.backgroundArt || Theme.sessionBackground }

    NavPane {
        id: menu
        anchors { left: parent.left; top: parent.top; bottom: parent.bottom }
        width: Theme.narrow || !shell.hasMenu ? 0 : shell.isMenuFolded ? 76 : 232
        visible: width > 0
        dataSource: shell.dataSource
        onServersRequested: shell.page.ShowPrimaryServerList()
        Keys.onPressed: event => shell.walk(event, menu, shell.isSideways(event) ? area : null)
    }

    // The heading above the page, and its commands, which a narrow window has below it.
    Item {
        id: heading
        anchors { left: menu.right; right: parent.right; top: parent.top; bottom: parent.bottom }
        z: 1
        Keys.onPressed: event => { if (shell.isSideways(event)) shell.walk(event, heading, menu) }

        Item {
            id: header
            anchors { left: parent.left; right: parent.right; top: parent.top; leftMargin: Theme.pageMargin; rightMargin: Theme.narrow ? Theme.s1 : Theme.s5 }
            height: visible ? 56 : 0
            visible: shell.hasMenu && (shell.wishes?.isHeaderVisible ?? false) && (trail.places.length > 0 || bar.shown > 0)
            Keys.onDownPressed: shell.returnToPage()

            Item {
                id: space
                anchors { fill: parent; rightMargin: Theme.narrow ? 0 : bar.width + Theme.s4 }
                clip: trail.width > width

                // Of a way that is too long, the end is in view.
                Trail {
                    id: trail
                    anchors { left: parent.left; leftMargin: Math.min(0, space.width - width); verticalCenter: parent.verticalCenter }
                    room: space.width
                    places: shell.wishes?.trail.titles ?? []
                    onChosen: place => shell.wishes.trail.GoTo(place)
                }
            }
        }
        CommandBar {
            id: bar
            anchors { right: parent.right; rightMargin: Theme.narrow ? 0 : Theme.s5 }
            y: Theme.narrow ? parent.height - height : (header.height - height) / 2
            width: Theme.narrow ? parent.width : implicitWidth
            visible: header.visible && shown > 0
            Keys.onPressed: event => { if (event.key === (Theme.narrow ? Qt.Key_Up : Qt.Key_Down)) shell.returnToPage() }
            commands: shell.wishes?.commands?.commands ?? []
            narrowCommands: shell.wishes?.commands?.narrowCommands ?? []
            more: shell.wishes?.commands?.more ?? []
        }
    }

    Item {
        id: area
        anchors { fill: heading; topMargin: header.height; bottomMargin: Theme.narrow && bar.visible ? bar.height : 0 }
        clip: true                             // rows scroll away under the edge of the menu
        Keys.onPressed: event => shell.walk(event, area, shell.isSideways(event) ? menu : heading)

        PageHost { id: host; anchors.fill: parent; frame: shell.page.innerFrame; focus: true; visible: !warning.visible }
        BusyLine { anchors { left: parent.left; right: parent.right; top: parent.top } running: shell.pageState === "Loading" || shell.pageState === "Refreshing" || (shell.wishes?.progressBar.isBusy ?? false) }

        PageMessage {
            id: warning
            readonly property TavuServerViewModel server: shell.dataSource.servers.primaryServer
            anchors.centerIn: parent
            width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
            visible: shell.pageState === "NoConnection" && shell.page.isMainPage
            glyph: "wifi-off"
            title: server ? qsTr("%1 can’t be reached").arg(server.name) : qsTr("No server found")
            text: qsTr("It may be asleep, or this device is offline.")
            action: qsTr("Refresh")
            onActionRequested: shell.page.RefreshPage()
        }
    }

    // The menu of a narrow window lies over the page. A finger draws it out from the edge, and pushes it back.
    Item {
        id: cover
        readonly property bool isShown: shell.page.isMenuOpen || drawer.x > -drawer.width
        anchors { left: parent.left; top: parent.top; bottom: parent.bottom }
        width: isShown ? parent.width : Theme.s4
        visible: Theme.narrow && shell.hasMenu
        z: 2

        DragHandler {
            id: swipe
            property real way: 0
            property real speed: 0             // in pixels a second
            target: null
            yAxis.enabled: false
            onActiveTranslationChanged: if (active) { way = activeTranslation.x; speed = centroid.velocity.x }
            onActiveChanged: {
                if (active)
                    return
                const opens = Math.abs(speed) >= 100 ? speed > 0 : drawer.x > -drawer.width / 2
                way = 0
                if (opens !== shell.page.isMenuOpen)
                    shell.toggleMenu()
            }
        }
        MouseArea { anchors.fill: parent; onClicked: shell.page.isMenuOpen = false }
        Rectangle { anchors.fill: parent; color: Theme.scrim; opacity: 1 + drawer.x / drawer.width }
        Rectangle {
            id: drawer
            width: Math.min(280, shell.width - Theme.s7)
            height: parent.height
            x: Math.max(-width, Math.min((shell.page.isMenuOpen ? 0 : -width) + swipe.way, 0))
            visible: cover.isShown
            color: Theme.surface

            function takeKeyboard() {
                forceActiveFocus(Qt.PopupFocusReason)
                TwoDimensionalKeyboardNavigation.Move(drawer, Qt.Key_Down)      // on to the first entry
            }

            Behavior on x { enabled: !swipe.active; NumberAnimation { duration: Theme.calm; easing.type: Theme.travel } }
            NavPane {
                anchors.fill: parent
                dataSource: shell.dataSource
                onServersRequested: { shell.page.ShowPrimaryServerList(); shell.page.isMenuOpen = false }
                Keys.onPressed: event => shell.walk(event, drawer, null)
            }
        }
    }
}
