pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The playlists to which the chosen items can be added.
PopupFrame {
    id: frame

    required property var popup
    readonly property PlaylistAddition addition: popup.addition
    readonly property ListModel playlists: popup.dataSource.activePlaylists
    readonly property ModelessMessageDataSource message: popup.dataSource.musicPlaylistMessage
    readonly property string problem: addition.errorText || (message?.isError ? message.message : "")

    implicitWidth: 344
    margin: Theme.s4
    heading: qsTr("Add to playlist")
    busy: addition.isBusy
    buttons: ActionButton {
        id: create
        glyph: "plus-lg"
        text: qsTr("New playlist")
        enabled: !frame.addition.isBusy
        onClicked: frame.popup.CreatePlaylist()
        Component.onCompleted: if (!frame.playlists.count) forceActiveFocus(Qt.PopupFocusReason)
    }

    PlainText {
        width: parent.width
        bottomPadding: Theme.s2
        text: frame.problem || (frame.playlists.count ? "" : qsTr("No playlist can hold this yet. Create a new one."))
        font: Theme.caption
        color: frame.problem ? Theme.danger : Theme.textSoft
        wrapMode: Text.Wrap
        visible: text
        Accessible.role: frame.problem ? Accessible.Notification : Accessible.StaticText
    }
    TileView {
        id: lines
        width: parent.width
        focus: true
        activeFocusOnTab: true
        visible: frame.playlists.count > 0
        enabled: !frame.addition.isBusy
        columns: 1
        tileWidth: width
        model: frame.playlists
        onItemClicked: item => frame.addition.AddTo(item)
        Component.onCompleted: if (visible) forceActiveFocus(Qt.PopupFocusReason)
        delegate: ItemRow {
            required property DetailedItemDataSourceBase item

            title: item.title
            subtitle: item.itemProgress?.friendlyDuration ?? ""
            picture: item.compositeImage
            glyph: item.glyph
        }
    }
}
