pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The page of an episode, with a still of it and the poster of the show.
RowsView {
    id: episode

    required property EpisodePage page
    required property EpisodePageDataSource dataSource

    bottomPadding: Theme.s7

    ItemHead {
        width: episode.width
        page: episode.page
        picture: episode.dataSource.image
        ratio: Theme.sceneRatio
        poster: episode.dataSource.showImage
        glyph: episode.dataSource.glyph
        itemProgress: episode.dataSource.itemProgress
        parentTitle: episode.dataSource.showTitle
        title: episode.dataSource.title
        facts: [episode.dataSource.episodeNumber, episode.dataSource.originallyAvailableAt, episode.dataSource.runtime]
        ratings: episode.dataSource.ratings
        badges: [episode.dataSource.contentRating, ...episode.dataSource.mediaFlags]
        people: [[qsTr("Directed by"), episode.dataSource.director], [qsTr("Written by"), episode.dataSource.writer],
            [qsTr("Studio"), episode.dataSource.studio]]
        summary: episode.dataSource.summary
        namedCommands: 1
        choices: [
            StreamChoice { selector: episode.dataSource.audio; heading: qsTr("Audio"); glyph: "soundwave" },
            StreamChoice { selector: episode.dataSource.subtitles; heading: qsTr("Subtitles"); glyph: "badge-cc" }
        ]
    }
}
