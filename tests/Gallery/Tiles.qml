import QtQuick
import Gallery
import Tavu.App

Flow {
    property Sample sample

    padding: Theme.pageMargin
    spacing: Theme.s4

    MediaTile { title: "Above the Tree Line"; subtitle: "2024"; fresh: true }
    MediaTile { title: "Bellweather"; subtitle: "2023"; progress: 0.4 }
    MediaTile { title: "Brasswing"; subtitle: "2021"; progress: 0.7; resumable: true }
    MediaTile { title: "The Varne Inquiry"; subtitle: "Two seasons"; unwatched: 12; glyph: "tv" }
    MediaTile {
        title: "Ines Varga"
        subtitle: "Harbour master"
        person: true
        ratio: 1
        width: Theme.personWidth
        glyph: "person"
    }
    MediaTile {
        title: "For the evening"
        subtitle: "2 hours, 5 min"
        badge: "stars"
        ratio: 1
        width: Theme.coverWidth
        glyph: "collection-play"
    }
}
