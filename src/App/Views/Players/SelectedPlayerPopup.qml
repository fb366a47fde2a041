pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// What the selected player plays, one line for each kind of media. A press on a line opens its remote control.
PopupFrame {
    id: frame

    required property var popup
    readonly property ListModel nowPlaying: popup.nowPlaying

    implicitWidth: 400
    margin: Theme.s4
    heading: popup.title
    busy: popup.progressBar.isBusy
    buttons: ActionButton {
        text: qsTr("Disconnect")
        enabled: !frame.busy
        onClicked: frame.popup.Disconnect()
        Component.onCompleted: if (!frame.nowPlaying.count) forceActiveFocus(Qt.PopupFocusReason)
    }

    PlainText {
        width: parent.width
        visible: !frame.nowPlaying.count
        text: frame.popup.isActive ? qsTr("This player is already playing something.")
            : qsTr("Nothing is playing on this player yet. Whatever you play next will play on it.")
        font: Theme.body
        color: Theme.textSoft
        wrapMode: Text.Wrap
    }
    TileView {
        width: parent.width
        focus: true
        activeFocusOnTab: true
        visible: frame.nowPlaying.count > 0
        columns: 1
        tileWidth: width
        model: frame.nowPlaying
        Component.onCompleted: if (visible) forceActiveFocus(Qt.PopupFocusReason)
        onItemClicked: item => frame.popup.JumpTo(item)
        delegate: ItemRow {
            required property MediaTypeDataSource item
            readonly property bool belongsToMore: item.itemTitle && item.itemTitle !== item.title

            pictureHeight: 72
            ratio: item.isVideo ? Theme.posterRatio : 1
            picture: item.showImage
            glyph: item.glyph
            title: belongsToMore ? item.itemTitle : item.title
            subtitle: belongsToMore ? item.title : item.subtitle
            detail: belongsToMore ? item.subtitle : ""
        }
    }
}
