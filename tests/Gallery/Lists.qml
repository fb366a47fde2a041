pragma ComponentBehavior: Bound
import QtQuick
import Gallery
import Tavu.App

// A list in groups, whose headings can be pressed. Above it stand messages, which can be closed, and a
// few songs.
TileGrid {
    id: page

    property Sample sample: null

    focus: true
    topPadding: Theme.s5
    margin: Theme.pageMargin
    groups: sample?.rows ?? null
    columns: 1
    rowSpacing: 0
    oddItemBackground: Qt.alpha(Theme.text, 0.04)
    hasClickableGroupHeaders: true
    delegate: ItemRow {
        required property DetailedItemDataSourceBase item
        title: item.title
        subtitle: item.subtitle
        picture: item.image
        glyph: item.glyph
        progress: item.itemProgress?.progressRatio ?? 0
    }
    head: Column {
        width: page.width - 2 * page.margin
        spacing: Theme.s4

        Repeater {
            model: page.sample?.messages ?? null

            MessageBar {
                required property ModelessMessageDataSource item
                message: item
            }
        }
        Column {
            width: parent.width
            TrackRow { width: parent.width; number: "1"; title: "Harbour Bells"; duration: "3:48" }
            TrackRow {
                width: parent.width
                number: "2"
                title: "Low Tide Letters"
                duration: "4:02"
                current: true
                hasVideo: true
            }
            TrackRow { width: parent.width; number: "3"; title: "The Salt Path"; duration: "12:31"; enabled: false }
        }
    }
}
