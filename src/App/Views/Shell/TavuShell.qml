import QtQuick
import QtQuick.Templates
import Tavu.App

// The page around all others: the menu, the heading, and the background art.
FocusScope {
    id: shell

    required property TavuShell page
    required property TavuShellDataSource dataSource

    readonly property PageChrome chrome: page.innerFrame?.currentPage?.chrome ?? null
    readonly property bool canGoBack: page.innerFrame?.canGoBack ?? false
    readonly property bool hasMenu: chrome?.menu !== PageChrome.Hidden
    readonly property real menuWidth: menu.width
    readonly property bool isTitleBarAway: chrome?.titleBar === PageChrome.Away
    readonly property bool hasArt: true
    readonly property bool isLocked: page.isLocked
    // The height that toasts leave free at the bottom. A page with buttons there has a `footHeight`.
    readonly property var pageItem: host.item
    readonly property real footHeight: heading.bottomRoom + (pageItem?.footHeight ?? 0)
    // The page never got its data. One that tells the user by itself has `showsFailure`.
    readonly property bool hasPageFailed: (pageItem?.dataSource?.hasLoadFailed ?? false) &&
        !(pageItem.showsFailure ?? false)
    readonly property int pageState: dataSource.refresh.pageState

    // The user's choice to fold or unfold the menu holds for all pages that want it folded, or for all others, in a
    // window of that width: full screen and back again changes nothing.
    readonly property bool wantsFolded: chrome?.menu === PageChrome.Folded
    readonly property int menuCase: (wantsFolded ? 2 : 0) + (Theme.wide ? 1 : 0)
    property var foldedCases: [true, false, true, true]        // by `menuCase`; the last two for `wantsFolded`
    property bool isUnfoldedForSearch: false                // until the user is back on a page
    readonly property bool isMenuFolded: foldedCases[menuCase] && !isUnfoldedForSearch
    onPageItemChanged: isUnfoldedForSearch = false

    // The menu of a narrow window takes the keyboard focus when it opens, and gives it back when it closes.
    readonly property bool isNarrow: Theme.narrow
    onIsNarrowChanged: {
        const isSearching = drawer.isSearching  // the search goes on in the box beside the page
        page.isMenuOpen = false
        if (!isSearching)
            return
        takeSearchBox();
        (Window.activeFocusItem as TextBox)?.deselect()
    }
    readonly property bool isCovered: page.isMenuOpen
    property Item focusBefore
    onIsCoveredChanged: {
        if (isCovered)
            return
        start.focus = true                     // not the menu, which is hidden now
        if (focusBefore?.visible)
            focusBefore.forceActiveFocus(Qt.PopupFocusReason)
    }
    // The item where the keyboard focus begins. It does not take the focus from anything over the page, such as popups,
    // nor from a user who is typing in the menu.
    readonly property Item start: (warning.visible ? warning : failure.visible ? failure : host) as Item
    onStartChanged: if (!isCovered && !isWithin(focused, menu)) start.focus = true

    // The focused item may become hidden, like the menu of a window that becomes narrow. Arrow keys find no way from
    // there, so `start` gets the focus then. Popups take care of that themselves.
    readonly property Item focused: Window.activeFocusItem
    // Only for the keyboard: a pointer would press something that moves away as the menu folds.
    onFocusedChanged: {
        if (isUnfoldedForSearch && Theme.keyboardInUse && isWithin(focused, area)) isUnfoldedForSearch = false
    }
    readonly property bool isFocusHidden: visible && focused !== null && !focused.visible &&
        !isWithin(focused, Overlay.overlay)
    function isWithin(part: Item, whole: Item): bool {
        while (part && part !== whole)
            part = part.parent
        return part !== null
    }
    Timer { interval: 0; running: shell.isFocusHidden; onTriggered: shell.start.forceActiveFocus(Qt.OtherFocusReason) }

    function toggleMenu() {
        if (Theme.narrow ? !isCovered : isMenuFolded) TavuMetricsBehavior.reportView("sidebar")
        if (!Theme.narrow) {
            if (!isUnfoldedForSearch) foldedCases = foldedCases.map((isFolded, index) =>
                isFolded !== (index === menuCase))
            isUnfoldedForSearch = false
            return
        }
        if (!isCovered) focusBefore = Window.activeFocusItem
        page.isMenuOpen = !page.isMenuOpen
        if (page.isMenuOpen) drawer.takeKeyboard()
    }
    // Opens the menu if necessary.
    function takeSearchBox() {
        if (Theme.narrow) {
            if (!isCovered) toggleMenu()
            drawer.takeSearchBox()
            return
        }
        if (isMenuFolded) TavuMetricsBehavior.reportView("sidebar")
        isUnfoldedForSearch = foldedCases[menuCase]
        menu.takeSearchBox()
    }
    function goBack() { page.OnBackPress() }

    // Moves the focus for an arrow key that no item has handled: within the first of these parts of the window, or else
    // to the nearest item of the next part that has any.
    function walk(event: KeyEvent, parts: var) {
        event.accepted = !(event.modifiers & ~Qt.KeypadModifier) &&
            parts.some(part => TwoDimensionalKeyboardNavigation.Move(part, event.key))
    }
    function isSideways(event: KeyEvent): bool { return event.key === Qt.Key_Left || event.key === Qt.Key_Right }

    focus: true

    // The extra buttons of a mouse. Limited to mice, because Qt does not check `acceptedButtons` for a touch.
    TapHandler {
        acceptedDevices: PointerDevice.Mouse
        acceptedButtons: Qt.BackButton
        gesturePolicy: TapHandler.WithinBounds
        onTapped: shell.page.OnBackPress()
    }
    TapHandler {
        acceptedDevices: PointerDevice.Mouse
        acceptedButtons: Qt.ForwardButton
        gesturePolicy: TapHandler.WithinBounds
        onTapped: shell.page.OnForwardPress()
    }

    // The art of the page. A film has none, and covers that of the page to which the user comes back.
    readonly property string art: chrome?.backgroundArt ||
        (chrome?.titleBar === PageChrome.Above ? Theme.sessionBackground : "")
    onArtChanged: if (art) backdrop.source = art
    Backdrop { id: backdrop; anchors { fill: parent; topMargin: -Theme.titleBar } }

    NavPane {
        id: menu
        anchors { left: parent.left; top: parent.top; bottom: parent.bottom }
        width: Theme.narrow || !shell.hasMenu ? 0 : shell.isMenuFolded ? 76 : 232 * Theme.textScale
        visible: width > 0
        dataSource: shell.dataSource
        onSearchRequested: shell.takeSearchBox()
        onServersRequested: shell.page.ShowPrimaryServerList()
        onSettingsRequested: shell.page.ShowPreferences()
        onAccountRequested: shell.page.ShowAccount()
        Keys.onEscapePressed: event => {       // from the search box, whose keys never reach the shortcuts
            event.accepted = shell.isUnfoldedForSearch ||
                (!shell.canGoBack && WindowState.LeaveFullScreenWithEscape())
            if (shell.isUnfoldedForSearch) shell.start.forceActiveFocus(Qt.PopupFocusReason)
        }
        Keys.onPressed: event => shell.walk(event, shell.isSideways(event) ? [menu, area, heading] : [menu])
    }
    PageHeading {
        id: heading
        anchors { left: menu.right; right: parent.right; top: parent.top; bottom: parent.bottom }
        z: 1
        chrome: shell.chrome
        onSearchRequested: shell.takeSearchBox()
        onPageWanted: InputMode.EnterPart(host)
        Keys.onPressed: event => { if (shell.isSideways(event)) shell.walk(event, [heading, menu]) }
    }
    Item {
        id: area
        readonly property bool isUnderTitleBar: (shell.chrome?.titleBar ?? PageChrome.Above) !== PageChrome.Above
        anchors {
            fill: heading
            topMargin: isUnderTitleBar ? -Theme.titleBar : heading.topRoom
            bottomMargin: heading.bottomRoom
        }
        clip: true                             // rows scroll away under the edge of the menu
        Keys.onPressed: event => shell.walk(event, [area, shell.isSideways(event) ? menu : heading])

        PageHost {
            id: host
            anchors.fill: parent
            frame: shell.page.innerFrame
            focus: true
            visible: !warning.visible && !failure.visible
        }
        // A press on the page also folds the menu again. Everything moves then, so it folds at the end of the press, and
        // not when that has opened a popup at its button.
        Item {
            anchors.fill: parent

            PointHandler {
                enabled: shell.isUnfoldedForSearch
                onActiveChanged: {
                    if (active || !shell.isWithin(shell.focused, shell))
                        return
                    shell.isUnfoldedForSearch = false
                    InputMode.TakeSecondPress()
                }
            }
        }
        BusyLine {
            anchors { left: parent.left; right: parent.right; top: parent.top }
            running: shell.pageState === ShellRefresh.Loading || shell.pageState === ShellRefresh.Refreshing ||
                (shell.chrome?.progressBar.isBusy ?? false)
                || (warning.visible && warning.isSearching)
        }
        LoadFailure {
            id: failure
            page: shell.page.innerFrame?.currentPage ?? null
            visible: shell.hasPageFailed && !warning.visible
            otherAction: shell.hasMenu ? "" : qsTr("Back")     // the button of a player is hidden with it
            onOtherActionRequested: failure.page.GoBack()
        }
        PageMessage {
            id: warning
            readonly property ServerChoice servers: shell.dataSource.servers
            readonly property bool isSearching: shell.dataSource.refresh.isSearching || servers.isDiscoveryInProgress
            readonly property bool isDiskMissing: shell.pageState === ShellRefresh.NoDisk
            readonly property bool isOthersContent: shell.pageState === ShellRefresh.OthersContent
            readonly property bool isThisDevice: shell.pageState === ShellRefresh.NoContent || isOthersContent ||
                isDiskMissing
            readonly property string owner: shell.dataSource.refresh.syncOwner
            readonly property bool canSignIn: SigningIn.isPossible && !shell.dataSource.users.isSignedIn
            // The server that would be shown here if it could be used.
            readonly property TavuServerViewModel server: servers.closedServer ?? servers.awaitedServer ??
                (isThisDevice ? null : servers.primaryServer)
            readonly property string obstacle: server?.unavailabilityReason ?? ""

            readonly property var connect: ({ text: qsTr("Connect"), act: () => servers.OpenClosedServer() })
            readonly property var refresh: ({ text: qsTr("Refresh"), act: () => shell.page.RefreshPage() })
            readonly property var add: ({ text: qsTr("Add a server"), act: () => servers.AddServer() })
            readonly property var choose: ({ text: qsTr("Choose a server"),
                act: () => shell.page.ShowPrimaryServerList() })
            readonly property var signIn: canSignIn
                ? { text: qsTr("Sign in"), act: () => shell.page.ShowAccount() } : null
            readonly property var browse: servers.canBrowseThisDevice
                ? { text: qsTr("Browse this device"), act: () => servers.BrowseThisDevice() } : null

            readonly property var content: servers.closedServer && !server.hasRefused ? {
                glyph: "exclamation-triangle",
                title: qsTr("%1 has no secure connection").arg(server.name),
                text: qsTr("Others on the network may be able to see what you send. " +
                    "Connect only if you trust this network."),
                buttons: [connect, signIn]                        // the server may let only its owner in
            } : isDiskMissing ? {
                glyph: "hdd-stack",
                title: qsTr("The disk with your synced media is missing"),
                text: qsTr("Connect the disk, and your media appears automatically."),
                buttons: [choose]
            } : server?.hasRefused ? {
                glyph: "exclamation-triangle",
                title: qsTr("%1 refused access").arg(server.name),
                text: SigningIn.Explain(qsTr("Sign in with the account that owns this server.")),
                buttons: [signIn ?? refresh, choose]
            } : server ? {
                glyph: "wifi-off",
                title: (obstacle ? qsTr("Can’t use %1") : qsTr("Can’t reach %1")).arg(server.name),
                text: obstacle ? obstacle + "."
                    : servers.awaitedServer ? qsTr("%1 will appear as soon as it’s available.").arg(server.name)
                    : qsTr("It may be asleep, or this device may be offline."),
                buttons: [refresh, browse ?? (servers.awaitedServer ? add : null)]
            } : servers.isListMissing && (servers.isStandIn || !isThisDevice) ? {
                glyph: "wifi-off",
                title: qsTr("Can’t load your servers"),
                text: qsTr("The account service may have a problem, or this device may be offline."),
                buttons: [refresh]
            } : isThisDevice && !servers.isStandIn && !canSignIn ? {
                glyph: "hdd-stack",
                title: isOthersContent ? qsTr("Synced by %1").arg(owner) : qsTr("Nothing on this device yet"),
                text: isOthersContent
                    ? qsTr("Once %1 has deleted the synced media on this device, you can sync your own.").arg(owner)
                    : qsTr("Media you sync appears here."),
                buttons: [choose]
            } : {
                glyph: "hdd-stack",
                title: isThisDevice && !servers.isStandIn ? qsTr("Nothing on this device yet")
                    : isSearching ? qsTr("No server found yet") : qsTr("No server found"),
                text: canSignIn ? qsTr("Sign in to see your servers, or add one by its address.")
                    : qsTr("Servers on your network appear automatically. Add others by their address."),
                buttons: [add, signIn ?? refresh]
            }
            anchors.centerIn: parent
            width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
            visible: (shell.pageState === ShellRefresh.NoConnection || isThisDevice) && shell.page.isMainPage
            glyph: content.glyph
            title: content.title
            text: content.text
            action: content.buttons[0].text
            otherAction: content.buttons[1]?.text ?? ""
            onActionRequested: content.buttons[0].act()
            onOtherActionRequested: content.buttons[1].act()
        }
    }
    Connections {
        target: shell.page
        function onSearchBoxRequested(): void { shell.takeSearchBox() }
    }
    FlyoutLayer { anchors.fill: parent; z: 1; flyout: shell.chrome?.flyout ?? null }
    MenuDrawer {
        id: drawer
        anchors { left: parent.left; top: parent.top; bottom: parent.bottom }
        z: 2
        visible: Theme.narrow && shell.hasMenu
        dataSource: shell.dataSource
        open: shell.page.isMenuOpen
        onToggled: shell.toggleMenu()
        onSearched: shell.page.isMenuOpen = false
        onServersRequested: { shell.page.ShowPrimaryServerList(); shell.page.isMenuOpen = false }
        onSettingsRequested: { shell.page.ShowPreferences(); shell.page.isMenuOpen = false }
        onAccountRequested: { shell.page.ShowAccount(); shell.page.isMenuOpen = false }
        Keys.onPressed: event => shell.walk(event, [drawer])
    }
}
