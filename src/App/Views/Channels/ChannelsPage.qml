import Tavu.App

OnlineList {
    emptyGlyph: "broadcast"
    emptyText: qsTr("The server’s owner can install channels from the channel store.")
    errorText: qsTr("The server didn’t respond properly. It may be asleep, or this device may be offline.")
    delegate: ItemTile { ratio: Theme.sceneRatio; lines: 1; fresh: false }
}
