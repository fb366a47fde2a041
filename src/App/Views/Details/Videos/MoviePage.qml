pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The page of a film: the head with its commands, and below it cast, extras, reviews and related items.
RowsView {
    id: movie

    required property MoviePage page
    required property MoviePageDataSource dataSource

    bottomPadding: Theme.s7
    spacing: Theme.narrow ? Theme.s4 : Theme.s6

    // A narrow window has tabs and shows one of these sections at a time.
    readonly property var allSections: [
        { name: qsTr("Cast"), list: dataSource.cast },
        { name: qsTr("Extras"), list: dataSource.extras },
        { name: qsTr("Reviews"), list: dataSource.reviews },
        { name: qsTr("Related"), list: dataSource.relatedHubs }
    ]
    readonly property var sections: allSections.filter(section => section.list.count > 0)
    function isShown(list: var): bool { return !Theme.narrow || sections[tabs.currentIndex]?.list === list }

    component Row: HubRow {
        property string title
        width: movie.width
        heading: Theme.narrow ? "" : title
        visible: model.count > 0 && movie.isShown(model)
    }

    ItemHead {
        width: movie.width
        height: implicitHeight + (Theme.narrow ? Theme.s4 : 0)     // puts the tabs closer to their section
        page: movie.page
        picture: movie.dataSource.image
        ratio: movie.dataSource.isFilm ? Theme.posterRatio : Theme.sceneRatio
        glyph: movie.dataSource.glyph
        itemProgress: movie.dataSource.itemProgress
        title: movie.dataSource.title
        facts: [movie.dataSource.year, movie.dataSource.runtime, movie.dataSource.genre]
        ratings: movie.dataSource.ratings
        badges: [movie.dataSource.contentRating, movie.dataSource.studio]
        people: [[qsTr("Directed by"), movie.dataSource.director], [qsTr("Written by"), movie.dataSource.writer],
            [qsTr("With"), movie.dataSource.castText]]
        summary: movie.dataSource.summary
        choices: [
            StreamChoice { selector: movie.dataSource.audio; heading: qsTr("Audio"); glyph: "soundwave" },
            StreamChoice { selector: movie.dataSource.subtitles; heading: qsTr("Subtitles"); glyph: "badge-cc" }
        ]
    }

    Column {
        anchors { left: parent?.left; leftMargin: Theme.pageMargin }
        spacing: Theme.s3
        visible: movie.dataSource.haveExtrasFailed

        PlainText {
            text: qsTr("Couldn’t load cast, extras and reviews.")
            font: Theme.caption
            color: Theme.textSoft
        }
        ActionButton { text: qsTr("Retry"); onClicked: movie.dataSource.LoadExtras() }
    }

    Tabs {
        id: tabs
        width: movie.width
        visible: Theme.narrow && movie.sections.length > 1
        labels: movie.sections.map(section => section.name)
        Component.onCompleted: currentIndex = movie.dataSource.selectedPivotIndex
        onCurrentIndexChanged: movie.dataSource.selectedPivotIndex = currentIndex
    }
    Row {
        title: qsTr("Cast")
        model: movie.dataSource.cast
        tileWidth: Theme.personWidth
        tiles.columnSpacing: Theme.s5
        delegate: MediaTile {
            id: member
            required property CastDataSource item
            ratio: 1
            person: true
            title: item.name
            subtitle: item.role
            picture: item.image
            glyph: ""

            InnerText {
                parent: member.frameItem
                anchors.centerIn: parent
                visible: member.isPictureMissing
                text: member.item.initials
                font: Theme.headline
                color: Theme.textFaint
                Accessible.ignored: true           // a screen reader already reads the name of the tile
            }
        }
        onItemClicked: item => movie.page.Search(item)
    }
    Row {
        title: qsTr("Extras")
        model: movie.dataSource.extras
        tileWidth: Theme.sceneWidth
        delegate: ExtraTile {}
        onItemClicked: item => movie.page.PlayExtra(item)
    }
    Row {
        title: qsTr("Reviews")
        model: movie.dataSource.reviews
        tileWidth: Theme.narrow ? 280 : 368
        delegate: ReviewTile {}
        onItemClicked: item => movie.page.OpenReview(item)
    }
    Repeater {
        model: movie.dataSource.relatedHubs

        ItemHubRow {
            width: movie.width
            visible: item.hasItems && movie.isShown(movie.dataSource.relatedHubs)
            onItemClicked: item => movie.page.Open(item)
            onPlayRequested: item => movie.page.Resume(item)
            onMenuRequested: (item, tile, place) =>
                movie.dataSource.playQueue.OpenItemMenu(item, tile.mapToItem(null, place))
        }
    }
}
