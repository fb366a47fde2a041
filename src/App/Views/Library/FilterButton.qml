import QtQuick
import Tavu.App

// Opens the filters of a section. While any is active, it is highlighted and names what was chosen.
Chip {
    required property MediaFiltersDataSource filters

    // `button` is the rectangle of this button in window coordinates.
    signal opened(rect button)

    objectName: "filter"
    flat: true
    glyph: "funnel"
    text: qsTr("Filter")
    choice: filters.enabledTitles
    mostTextWidth: Theme.wide ? 240 : 120
    visible: filters.filters.count > 0
    checked: filters.hasEnabledFilters
    onClicked: opened(mapToItem(null, 0, 0, width, height))
}
