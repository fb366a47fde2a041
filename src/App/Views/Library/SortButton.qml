pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// By what a section is sorted. In its menu the present choice has an arrow, and turns round when it is chosen again.
Chip {
    id: button

    required property MediaFiltersDataSource filters
    readonly property SortFieldDataSource present: filters.sortField

    objectName: "sort"
    flat: true
    glyph: "sort-alpha-down"
    endGlyph: "chevron-down"
    text: present?.title ?? ""
    visible: present !== null
    enabled: !filters.isSyncFilterEnabled
    checked: !(present?.isUsual ?? true)
    onClicked: menu.open()

    ActionMenu {
        id: menu
        x: button.mirrored ? 0 : button.width - width
        y: button.height + Theme.s1

        Repeater {
            model: button.filters.sortFields

            MenuLine {
                required property SortFieldDataSource item

                text: item.title
                chosen: item.isSelected
                chosenGlyph: item.isAscending ? "arrow-up" : "arrow-down"
                Accessible.description: !item.isSelected ? "" : item.isAscending ? qsTr("Ascending") : qsTr("Descending")
                onTriggered: button.filters.ChooseSortField(item)
            }
        }
    }
}
