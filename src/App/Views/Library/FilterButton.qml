import QtQuick
import Tavu.App

// Opens the filters of a section, and shows whether any is in use.
Chip {
    required property MediaFiltersDataSource filters

    // `button` is where this one is in the window.
    signal opened(rect button)

    objectName: "filter"
    flat: true
    glyph: "funnel"
    text: qsTr("Filter")
    visible: filters.filters.count > 0
    checked: filters.hasEnabledFilters
    onClicked: opened(mapToItem(null, 0, 0, width, height))
}
