import Tavu.App

OnlineList {
    emptyGlyph: "bookmark"
    emptyText: qsTr("“Watch Later” on the page of a film or clip puts it here.")
    delegate: ItemTile { ratio: Theme.sceneRatio; subtitle: item.itemSubtitle }
}
