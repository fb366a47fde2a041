pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The panel for choosing a server. The symbol says how a server is reached, the second line why it is not.
SidePanel {
    id: picker

    readonly property ServerPickerDataSource dataSource: popup.dataSource as ServerPickerDataSource
    readonly property ServerChoice choice: dataSource.choice

    busy: choice.isDiscoveryInProgress
    tools: IconButton {
        glyph: "plus-lg"
        glyphSize: 16
        text: qsTr("Add a server")
        onClicked: { picker.popup.Close(); picker.choice.AddServer() }
    }
    Keys.onPressed: event => {         // back to the page, but not from the buttons in the heading
        event.accepted = list.stands(list.focused, list) &&
            event.key === (LayoutMirroring.enabled ? Qt.Key_Right : Qt.Key_Left)
        if (event.accepted) popup.Close()
    }

    TileGrid {
        id: list
        anchors.fill: parent
        margin: Theme.narrow ? Theme.s2 : Theme.s3
        model: picker.choice.servers
        columns: 1
        rowSpacing: Theme.s1
        focus: true
        Component.onCompleted: {
            showRow(picker.dataSource.FirstRow())
            nextItemInFocusChain().forceActiveFocus(Qt.PopupFocusReason)
        }
        onItemClicked: item => { picker.choice.SelectServer(item.id); picker.popup.Close() }

        delegate: ItemRow {
            id: server

            required property TavuServerViewModel item
            readonly property string security: item.security === subtitle ? "" : item.security

            glyph: item.glyph
            title: item.name
            subtitle: item.subtitle
            current: item.id === picker.choice.primaryServerId
            Accessible.description: current ? qsTr("In use. %1").arg(security) : security
            opacity: item.isSelectable ? 1 : Theme.disabledOpacity     // a click tests the server again

            Icon {
                anchors.verticalCenter: parent?.verticalCenter
                width: 32
                size: 16
                glyph: server.item.isWarningGlyphVisible ? "exclamation-triangle" : "lock-fill"
                color: server.item.isWarningGlyphVisible ? Theme.warning : Theme.textSoft
                visible: server.item.isWarningGlyphVisible || server.item.isSecured
            }
            Icon {
                anchors.verticalCenter: parent?.verticalCenter
                width: 32
                size: 16
                glyph: "check-lg"
                color: Theme.accent
                visible: server.current
            }
        }
    }
    PageMessage {
        anchors { left: parent.left; right: parent.right; verticalCenter: parent.verticalCenter; margins: Theme.s5 }
        visible: !picker.choice.servers.count && !picker.busy
        glyph: "hdd-stack"
        title: qsTr("No server found")
        text: qsTr("Servers on your network appear automatically. Add others by their address.")
    }
}
