pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Every known server, and how it is reached. The commands for a line stand beside the page's own while it is chosen.
FocusScope {
    id: servers

    required property ServersPage page
    required property ServersPageDataSource dataSource

    focus: true

    TileGrid {
        id: list
        anchors.fill: parent
        topPadding: Theme.s2
        margin: Theme.pageMargin - Theme.s2        // the symbols stand below the heading
        columns: 1
        spacing: Theme.s4
        rowSpacing: Theme.s1
        model: servers.dataSource.items
        onItemClicked: item => servers.page.rowCommands.Choose(item)

        head: MessageBar {
            x: Theme.s2
            width: list.width - 2 * Theme.pageMargin
            height: visible ? implicitHeight : 0
            visible: servers.dataSource.isLoopbackAdapterWarningVisible && !Theme.narrow
            message: servers.dataSource.loopbackAdapterWarning
            closable: false
        }
        delegate: ItemRow {
            required property ServerItemData item

            glyph: "hdd-stack"
            title: item.title
            titleColor: item.isActive ? Theme.accent : Theme.text
            subtitle: item.subtitle
            detail: item.description
            current: item === servers.page.rowCommands.row
        }
    }
    PageMessage {
        id: nothing
        anchors.centerIn: parent
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        visible: servers.dataSource.isDataLoaded && servers.dataSource.hasNoServers
        focus: visible
        glyph: "hdd-stack"
        // this device may stand above
        title: servers.dataSource.items.count > 0 ? qsTr("No other servers yet") : qsTr("No servers yet")
        text: qsTr("Servers on your network appear automatically. Add others by their address.")
        action: qsTr("Add a server")
        onActionRequested: servers.page.AddServer()
    }
}
