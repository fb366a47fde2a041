import QtQuick
import Tavu.App

// The play queue or a playlist, at the button that opens it.
PopupFrame {
    id: frame

    required property var popup
    readonly property PlayQueuePageDataSource list: popup.list

    implicitWidth: 440
    margin: Theme.s4
    heading: list.title
    busy: popup.progressBar.isBusy
    buttons: [
        ActionButton {
            flat: true
            glyph: "trash"
            text: qsTr("Delete playlist")
            foreground: Theme.danger
            visible: frame.list.isPlaylist
            onClicked: frame.list.DeletePlaylist()
        },
        ActionButton {
            glyph: "shuffle"
            text: qsTr("Shuffle")
            visible: frame.list.canShuffle
            onClicked: frame.list.Shuffle()
        }
    ]

    PlainText {
        id: nothing
        width: parent.width
        visible: frame.list.isDataLoaded && !frame.busy && frame.list.items.count === 0
        text: frame.list.isPlaylist ? qsTr("This playlist is empty.") : qsTr("This queue is empty.")
        font: Theme.body
        color: Theme.textSoft
        wrapMode: Text.Wrap
    }
    PlayQueueLines {
        width: parent.width
        list: frame.list
        focus: true
        visible: !nothing.visible              // an empty list would keep the focus from the buttons
        Component.onCompleted: forceActiveFocus(Qt.PopupFocusReason)
    }
}
