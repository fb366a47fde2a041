import Tavu.App

OnlineList {
    emptyGlyph: "broadcast"
    emptyText: qsTr("The owner of the server installs them from its channel store.")
    delegate: ItemTile { ratio: Theme.sceneRatio; lines: 1; fresh: false }
}
