import QtQuick
import Tavu.App

Flow {
    padding: Theme.pageMargin
    spacing: Theme.s4

    MediaTile { title: "Above the Tree Line"; subtitle: "2024"; fresh: true }
    MediaTile { title: "Bellweather"; subtitle: "2023"; progress: 0.4 }
}
