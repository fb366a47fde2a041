pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The filters of a list. The popup stays open while the user tries them.
PopupFrame {
    id: frame

    required property var popup
    readonly property FiltersDataSource filters: popup.filters

    implicitWidth: 280
    margin: Theme.s3
    heading: qsTr("Show")
    headingText { font: Theme.badge; color: Theme.textFaint; leftPadding: Theme.s3 }

    Repeater {
        model: frame.filters.titles

        ListRow {
            required property string modelData
            required property int index

            width: frame.width - 2 * frame.margin
            text: modelData
            chosen: index === frame.filters.current
            onClicked: frame.filters.current = index
            Component.onCompleted: if (chosen) forceActiveFocus(Qt.PopupFocusReason)
        }
    }
}
