import Tavu.App

OnlineList {
    emptyGlyph: "bookmark"
    emptyText: qsTr("Choose “Watch later” on a film or clip to save it here.")
    delegate: ItemTile { ratio: Theme.sceneRatio; subtitle: item.itemSubtitle }
}
