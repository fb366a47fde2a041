import QtQuick
import Tavu.App

// Opens the filters of a section. It is highlighted while any filter is active.
Chip {
    required property MediaFiltersDataSource filters

    // `button` is the rectangle of this button in window coordinates.
    signal opened(rect button)

    objectName: "filter"
    flat: true
    glyph: "funnel"
    text: qsTr("Filter")
    visible: filters.filters.count > 0
    checked: filters.hasEnabledFilters
    onClicked: opened(mapToItem(null, 0, 0, width, height))
}
