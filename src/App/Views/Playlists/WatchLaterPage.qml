import Tavu.App

OnlineList {
    emptyGlyph: "bookmark"
    emptyText: qsTr("Choose “Watch later” on a movie or clip to save it here.")
    delegate: ItemTile { ratio: Theme.sceneRatio; subtitle: item.itemSubtitle; resumable: false }
}
