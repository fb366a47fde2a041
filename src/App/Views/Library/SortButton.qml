pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Shows the sort field of a section and opens a menu of all sort fields. An arrow marks the present one; choosing it
// again reverses the order.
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
                Accessible.description: !item.isSelected ? ""
                    : item.isAscending ? qsTr("Ascending")
                    : qsTr("Descending")
                onTriggered: button.filters.ChooseSortField(item)
            }
        }
    }
}
