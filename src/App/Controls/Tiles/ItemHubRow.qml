pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// A hub, which is a row of items that a server has put together. The kind of hub decides what its tiles look like.
HubRow {
    id: row

    required property TavuHubDataSource item
    readonly property bool isScene: item.look === TavuHubDataSource.ContinueWatching ||
        item.look === TavuHubDataSource.HomeVideo
    readonly property bool isSquare: item.look === TavuHubDataSource.Music || item.look === TavuHubDataSource.Photo ||
        item.look === TavuHubDataSource.Playlist

    heading: item.title
    model: item.items
    tileWidth: isScene ? Theme.sceneWidth : isSquare ? Theme.coverWidth : Theme.posterWidth
    delegate: item.look === TavuHubDataSource.Playlist ? playlist
            : item.look === TavuHubDataSource.ContinueWatching ? scene : poster

    Component { id: scene; ContinueTile {} }
    Component { id: playlist; PlaylistTile {} }
    Component { id: poster; ItemTile { ratio: row.isScene ? Theme.sceneRatio : row.isSquare ? 1 : Theme.posterRatio } }
}
