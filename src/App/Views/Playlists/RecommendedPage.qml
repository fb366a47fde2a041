import Tavu.App

OnlineList {
    emptyGlyph: "people"
    emptyText: qsTr("What friends recommend to you appears here.")
    delegate: ItemTile { ratio: Theme.sceneRatio; subtitle: item.recommender }
}
