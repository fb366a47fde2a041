pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The list of players, at the button that opens it. The line at the top runs while the network is searched.
PopupFrame {
    id: frame

    required property var popup
    readonly property ListModel players: popup.players

    implicitWidth: 360
    margin: Theme.s4
    heading: qsTr("Play on")
    busy: popup.progressBar.isBusy

    PlainText {
        width: parent.width
        visible: !frame.players.count
        text: frame.busy ? qsTr("Looking for players…")
            : qsTr("No players found. Open Tavu on another device on your network to see it here.")
        font: Theme.body
        color: Theme.textSoft
        wrapMode: Text.Wrap
    }
    TileView {
        id: lines
        width: parent.width
        focus: true
        activeFocusOnTab: true
        visible: frame.players.count > 0
        columns: 1
        tileWidth: width
        model: frame.players
        onVisibleChanged: if (visible) forceActiveFocus(Qt.PopupFocusReason)
        Component.onCompleted: if (visible) forceActiveFocus(Qt.PopupFocusReason)
        onItemClicked: item => frame.popup.Choose(item)
        delegate: ItemRow {
            required property PlayerPickerItemDataSource item

            glyph: "display"
            title: item.title
            subtitle: item.subtitle
        }
    }
}
