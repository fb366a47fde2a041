pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// An album and its songs, by disc when there are several.
TileGrid {
    id: album

    required property AlbumPage page
    required property AlbumPageDataSource dataSource

    margin: Theme.pageMargin
    columns: 1
    rowSpacing: 0
    spacing: Theme.s4
    groups: dataSource.discs
    selectedItems: dataSource.playQueue.selectedItems
    delegate: TrackRow {
        required property TrackDataSource item
        number: item.index
        title: item.title
        artist: item.artist === album.dataSource.artist ? "" : item.artist
        duration: item.duration
        hasVideo: item.hasMusicVideo
        marked: item === album.dataSource.soughtTrack
        current: PlayingMusic.isOpen && PlayingMusic.IsFrom(item)
        sounding: PlayingMusic.isPlaying
        onVideoRequested: album.page.PlayMusicVideo(item)
    }
    onItemClicked: item => album.page.PlayTrack(item)
    onMenuRequested: (item, tile, place) => album.page.OpenTrackMenu(item, tile.mapToItem(null, place))

    head: ItemHead {
        width: parent?.width ?? 0
        margin: 0
        page: album.page
        picture: album.dataSource.image
        ratio: 1
        glyph: album.dataSource.glyph
        parentTitle: album.dataSource.artist
        title: album.dataSource.album
        facts: [album.dataSource.yearAndGenre]
        summary: album.dataSource.summary
    }
}
