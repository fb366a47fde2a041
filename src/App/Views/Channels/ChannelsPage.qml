import Tavu.App

OnlineList {
    emptyGlyph: "broadcast"
    emptyText: qsTr("The server’s owner can install channels from the channel store.")
    delegate: ItemTile { ratio: Theme.sceneRatio; lines: 1; fresh: false }
}
