import Tavu.App

OnlineList {
    emptyGlyph: "people"
    emptyText: qsTr("Your friends’ recommendations appear here.")
    delegate: ItemTile { ratio: Theme.sceneRatio; subtitle: item.recommender; resumable: false }
}
