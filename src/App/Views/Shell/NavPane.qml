pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import QtQuick.Layouts
import Tavu.App

// The menu of the shell: search, the server, its libraries, what is online, and the user.
Item {
    id: pane

    required property TavuShellDataSource dataSource
    readonly property NavBarSectionsDataSource menu: dataSource.menu
    readonly property TavuServerViewModel server: dataSource.servers.primaryServer
    readonly property bool compact: width < 120
    readonly property bool isSearching: searchBox.activeFocus

    signal searchRequested             // by the icon that replaces the search box in a narrow menu
    signal searched
    signal sectionChosen               // maybe that of the current page
    signal serversRequested
    signal settingsRequested
    signal accountRequested

    // The search box does not get the focus, because that may open an on-screen keyboard.
    function takeKeyboard() { serverButton.forceActiveFocus(Qt.PopupFocusReason) }
    function takeSearchBox() {
        searchBox.forceActiveFocus(Qt.ShortcutFocusReason)
        searchBox.finish()                     // also when it had the focus already
    }

    TavuMetricsBehavior.paneName: "sidebar"

    ColumnLayout {
        anchors {
            fill: parent
            leftMargin: Theme.s3
            rightMargin: Theme.s3
            topMargin: Theme.s2
            bottomMargin: Theme.s3
        }
        spacing: 2

        SearchBox {
            id: searchBox
            readonly property SearchBoxDataSource search: pane.dataSource.searchBox

            Layout.fillWidth: true
            visible: !pane.compact
            font: Theme.caption
            text: search.text
            onTextEdited: search.Edit(text)
            onQuerySubmitted: { search.Submit(); pane.searched() }
            onActiveFocusChanged: if (!activeFocus) search.Leave()
            Keys.onDownPressed: event => event.accepted = search.EnterResults()
            Keys.onPressed: event => {         // the keys for a search reach no shortcut from here
                event.accepted = !event.modifiers && (event.key === Qt.Key_F3 || event.key === Qt.Key_Search)
                if (event.accepted) finish()
            }
            Keys.onEscapePressed: event => { search.Leave(); finish(); event.accepted = false }

            Connections {
                target: searchBox.search
                function onSearched() { searchBox.isFinished = true }
            }
        }
        NavEntry {
            Layout.fillWidth: true
            visible: pane.compact
            compact: true
            glyph: "search"
            text: qsTr("Search")
            TavuMetricsBehavior.action: "searchInput"
            onClicked: pane.searchRequested()
        }
        AbstractButton {
            id: serverButton
            Layout.fillWidth: true
            Layout.topMargin: Theme.s1
            Layout.bottomMargin: Theme.s1
            implicitHeight: Theme.control
            focusPolicy: Qt.TabFocus           // after a click and its panel, the focus is on the page as before
            text: pane.server ? pane.server.name : qsTr("No server")
            Accessible.name: qsTr("%1. Choose a server").arg(text)
            Accessible.description: pane.server?.security ?? ""
            background: Item {
                StateLayer {
                    control: serverButton
                    radius: height / 2
                    gap: -3
                    toolTip: pane.compact ? serverButton.text : ""
                    isToolTipBeside: true
                }
            }
            Keys.onPressed: event => {             // the arrow key towards the panel opens it
                event.accepted = event.key === (serverButton.mirrored ? Qt.Key_Left : Qt.Key_Right)
                if (event.accepted) serverButton.clicked()
            }
            onClicked: pane.serversRequested()

            Icon {
                id: sign
                anchors {
                    left: parent.left
                    leftMargin: pane.compact ? (parent.width - width) / 2 : Theme.s4
                    verticalCenter: parent.verticalCenter
                }
                glyph: "hdd-stack-fill"
                size: 18
                color: Theme.textSoft
            }
            InnerText {
                id: name
                anchors { left: sign.right; leftMargin: 14; verticalCenter: parent.verticalCenter }
                width: Math.min(implicitWidth, serverButton.width - 108)
                visible: !pane.compact
                text: serverButton.text
                font: Theme.label
                color: Theme.text
                elide: Text.ElideRight
            }
            Icon {
                anchors { left: name.right; leftMargin: Theme.s2; verticalCenter: parent.verticalCenter }
                visible: !pane.compact && (pane.server?.isSecured || pane.server?.isWarningGlyphVisible) === true
                glyph: pane.server?.isWarningGlyphVisible ? "exclamation-triangle" : "lock-fill"
                size: 12
                color: pane.server?.isWarningGlyphVisible ? Theme.warning : Theme.textFaint
            }
            Icon {
                anchors { right: parent.right; rightMargin: Theme.s4; verticalCenter: parent.verticalCenter }
                visible: !pane.compact
                glyph: "chevron-expand"
                size: 14
                color: Theme.textFaint
            }
        }

        KeyboardScroller {
            id: sections
            property Item chosen
            function showChosen() { if (chosen) reveal(chosen) }
            onHeightChanged: () => Qt.callLater(showChosen)

            Layout.fillWidth: true
            Layout.fillHeight: true
            contentHeight: entries.height
            flickableDirection: Flickable.VerticalFlick
            clip: true
            ScrollBar.vertical: SlimScrollBar { inset: 0 }

            Column {
                id: entries
                width: parent.width
                spacing: 2

                Repeater {
                    model: pane.menu.sections

                    Column {
                        id: group
                        required property NavBarSection item
                        width: entries.width
                        spacing: 2
                        visible: item.items.count > 0 || item.isFetching

                        PlainText {
                            width: parent.width
                            leftPadding: Theme.s4
                            rightPadding: Theme.s4
                            topPadding: Theme.s3
                            bottomPadding: 2
                            visible: text && !pane.compact
                            text: group.item.title
                            font: Theme.badge
                            color: Theme.textSoft
                            Accessible.role: Accessible.Heading

                            BusyLine {
                                anchors { left: parent.left; leftMargin: Theme.s4; bottom: parent.bottom }
                                width: group.width - 2 * Theme.s4
                                running: group.item.isFetching
                            }
                        }
                        Item {
                            width: parent.width
                            height: Theme.s4
                            visible: group.item.title && pane.compact
                            Rectangle {
                                anchors.centerIn: parent
                                width: parent.width - Theme.s4
                                height: 1
                                color: Theme.hairline
                            }
                        }
                        Repeater {
                            model: group.item.items

                            NavEntry {
                                id: entry
                                required property LibrarySectionItem item
                                width: group.width
                                glyph: item.glyph
                                text: item.title
                                chosen: pane.menu.selected === item
                                compact: pane.compact
                                onChosenChanged: () => {
                                    if (!chosen) return
                                    sections.chosen = entry
                                    Qt.callLater(sections.showChosen)      // it has its place then
                                }
                                onClicked: { item.NavigateToSection(); pane.sectionChosen() }
                            }
                        }
                    }
                }
            }
        }

        // Side by side, or one above the other where the menu has no room for names. Without an account the settings
        // have all of the room. These two are in an item of their own, since arrow keys go to siblings first, and the
        // button of the server is not meant to be one.
        Item {
            id: foot
            readonly property bool hasAccount: account.users.isSignedIn || SigningIn.isPossible
            readonly property bool isStacked: pane.compact && hasAccount

            Layout.fillWidth: true
            implicitHeight: isStacked ? 2 * Theme.control + 2 : Theme.control

            AbstractButton {
                id: account
                readonly property UsersDataSource users: pane.dataSource.users

                anchors { left: parent.left; right: pane.compact ? parent.right : settings.left; top: parent.top }
                height: Theme.control
                visible: foot.hasAccount
                text: users.activeUser?.title ?? (users.isSignedIn ? "" : qsTr("Sign in"))
                Accessible.name: !users.isSignedIn ? text
                    : users.isInHome ? qsTr("%1. Switch user").arg(text)
                    : qsTr("%1. Account").arg(text)
                background: Item {
                    StateLayer {
                        control: account
                        radius: height / 2
                        toolTip: pane.compact ? account.text : ""
                        isToolTipBeside: true
                    }
                }
                onClicked: pane.accountRequested()

                Picture {
                    id: face
                    anchors {
                        left: parent.left
                        leftMargin: pane.compact ? (parent.width - width) / 2 : Theme.s2
                        verticalCenter: parent.verticalCenter
                    }
                    width: 32
                    height: 32
                    source: account.users.activeUser?.image ?? ""
                    glyph: "person"
                    radius: 16
                }
                InnerText {
                    anchors {
                        left: face.right
                        leftMargin: Theme.s3
                        right: parent.right
                        rightMargin: Theme.s3
                        verticalCenter: parent.verticalCenter
                    }
                    visible: !pane.compact
                    text: account.text
                    font: Theme.label
                    color: Theme.text
                    elide: Text.ElideRight
                    horizontalAlignment: Text.AlignLeft
                }
            }
            NavEntry {
                id: settings
                anchors { right: parent.right; bottom: parent.bottom }
                width: pane.compact || !foot.hasAccount ? parent.width : Theme.control
                compact: pane.compact || foot.hasAccount
                focusPolicy: Qt.TabFocus
                glyph: "gear"
                text: qsTr("Settings")
                onClicked: pane.settingsRequested()
            }
        }
    }
}
