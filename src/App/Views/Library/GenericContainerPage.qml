pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The content of a folder or channel as a list of titles, a list of tracks, or a grid of pictures.
TileGrid {
    id: grid

    required property GenericContainerPage page
    required property GenericContainerPageDataSource dataSource
    readonly property int mode: dataSource.viewMode
    readonly property bool isWall: mode === GenericContainerPageDataSource.PhotoGrid
    readonly property int shape: dataSource.tileShape

    focus: true
    topPadding: Theme.s3
    margin: Theme.pageMargin
    itemWidth: shape === GenericContainerPageDataSource.Cover ? Theme.coverWidth
        : shape === GenericContainerPageDataSource.Scene ? Theme.sceneWidth
        : Theme.posterWidth
    columns: isWall ? 0 : 1
    rowSpacing: isWall ? Theme.s5 : Theme.s1
    model: dataSource.items
    onItemClicked: item => grid.page.Open(item)
    onMenuRequested: (item, tile, place) => dataSource.playQueue.OpenItemMenu(item, tile.mapToItem(null, place))
    delegate: mode === GenericContainerPageDataSource.PhotoGrid ? picture
            : mode === GenericContainerPageDataSource.SimpleTrackList ? track
            : mode === GenericContainerPageDataSource.MixedTrackList ? song : entry

    Component {
        id: entry

        ItemRow {
            required property GenericContainerItemDataSource item

            title: item.title
            glyph: item.glyph
        }
    }
    Component {
        id: track

        TrackRow {
            required property GenericContainerItemDataSource item

            number: item.index
            title: item.title
            duration: item.runtime
            current: PlayingMusic.isOpen && PlayingMusic.IsFrom(item)
            sounding: PlayingMusic.isPlaying
        }
    }
    Component {
        id: song

        ItemRow {
            id: row

            required property GenericContainerItemDataSource item

            title: item.title
            subtitle: item.artist
            picture: item.image
            glyph: item.glyph

            InnerText {
                anchors.verticalCenter: parent?.verticalCenter
                rightPadding: Theme.s1
                text: row.item.runtime
                font: Theme.caption
                color: row.softColor
            }
        }
    }
    Component {
        id: picture

        MediaTile {
            required property GenericContainerItemDataSource item

            implicitWidth: grid.itemWidth
            ratio: grid.shape === GenericContainerPageDataSource.Cover ? 1
                : grid.shape === GenericContainerPageDataSource.Scene ? Theme.sceneRatio
                : Theme.posterRatio
            lines: 1
            title: item.title
            picture: item.image
            glyph: item.glyph
            badge: item.isDirectory ? "folder" : ratio === 1 && glyph === "film" ? glyph : ""
        }
    }

    Item {
        width: parent.width
        height: 0.6 * grid.height
        visible: grid.dataSource.isDataLoaded && !grid.page.chrome.progressBar.isBusy && grid.model?.count === 0

        PageMessage {
            anchors.centerIn: parent
            width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
            glyph: "folder"
            title: qsTr("There are no items available")
        }
    }
    LoadingShapes { view: grid; isLoading: grid.page.chrome.progressBar.isBusy && !grid.model?.count }
}
