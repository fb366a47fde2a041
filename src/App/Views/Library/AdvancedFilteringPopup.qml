pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// The filters of a section, each with its chosen values. One filter at a time is expanded to a list of its values: when
// another is opened, the first collapses before it expands.
PopupFrame {
    id: frame

    required property var popup
    readonly property MediaFiltersDataSource filters: popup.filters
    readonly property int move: Theme.reducedMotion ? 0 : 350
    property MediaFilterDataSource opened      // the expanded filter; null for none
    property int pause                         // before `opened` expands: how long another filter takes to collapse

    implicitWidth: 344
    margin: Theme.s4
    heading: popup.summary || qsTr("Filter")
    headingText { font: Theme.badge; color: Theme.textFaint; leftPadding: Theme.s2 }

    function press(filter: MediaFilterDataSource) {
        if (filter.isBoolean) {
            filters.ToggleFilter(filter)
            return
        }
        pause = opened && opened !== filter ? move : 0
        opened = opened === filter ? null : filter
        if (opened)
            filter.LoadValues()
    }

    Repeater {
        model: frame.filters.filters

        Column {
            id: entry

            required property MediaFilterDataSource item
            readonly property bool isOpen: frame.opened === item

            width: frame.width - 2 * frame.margin
            enabled: item.isSyncedFilter || !frame.filters.isSyncFilterEnabled
            opacity: enabled ? 1 : Theme.disabledOpacity

            Item {
                width: parent.width
                height: line.height

                AbstractButton {
                    id: line
                    // for screen readers
                    readonly property bool chosen: entry.item.isBoolean && entry.item.isEnabled
                    width: parent.width
                    height: Math.max(48, Math.round(40 * Theme.textScale))     // has room for the chosen values
                    text: entry.item.title
                    Accessible.name: text + (entry.item.subtitle ? ", " + entry.item.subtitle : "")
                    onClicked: frame.press(entry.item)

                    background: Item { StateLayer { control: line; gap: -3 } }

                    Column {
                        anchors {
                            left: parent.left
                            leftMargin: Theme.s2
                            right: end.left
                            rightMargin: Theme.s2
                            verticalCenter: parent.verticalCenter
                        }

                        InnerText {
                            width: parent.width
                            text: entry.item.title
                            font: entry.item.isEnabled ? Theme.label : Theme.caption
                            color: Theme.text
                            elide: Text.ElideRight
                        }
                        InnerText {
                            width: parent.width
                            text: entry.item.subtitle
                            font: Theme.caption
                            color: Theme.accent
                            elide: Text.ElideRight
                            visible: text
                        }
                    }
                    Item {
                        id: end
                        anchors { right: parent.right; rightMargin: Theme.s2; verticalCenter: parent.verticalCenter }
                        width: toggle.visible ? toggle.width : clear.visible ? 68 : 24
                        height: toggle.height

                        Toggle {
                            id: toggle
                            visible: entry.item.isBoolean
                            checked: entry.item.isEnabled
                            enabled: false
                            opacity: 1
                            Accessible.ignored: true
                        }
                        Icon {
                            anchors {
                                right: parent.right
                                rightMargin: Theme.s1
                                verticalCenter: parent.verticalCenter
                            }
                            visible: !entry.item.isBoolean
                            glyph: entry.isOpen ? "chevron-up" : "chevron-down"
                            size: 14
                            color: Theme.textFaint
                        }
                    }
                }
                // The button has a parent of its own, so that the arrow keys Up and Down move from filter to filter.
                Item {
                    anchors { right: parent.right; rightMargin: 32; verticalCenter: parent.verticalCenter }
                    width: clear.width
                    height: clear.height

                    IconButton {
                        id: clear
                        glyph: "x-lg"
                        glyphSize: 14
                        text: qsTr("Clear %1").arg(entry.item.title)
                        visible: entry.item.subtitle
                        onClicked: {
                            line.forceActiveFocus(Qt.OtherFocusReason)     // the button hides once the filter is empty
                            frame.filters.ClearFilter(entry.item)
                        }
                    }
                }
                BusyLine {
                    anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
                    running: entry.isOpen && entry.item.loadState === MediaFilterDataSource.Loading
                }
            }

            PlainText {
                width: parent.width
                leftPadding: Theme.s2
                bottomPadding: Theme.s2
                text: qsTr("The server didn’t respond. Reopen this list to try again.")
                font: Theme.caption
                color: Theme.textSoft
                wrapMode: Text.Wrap
                visible: entry.isOpen && entry.item.loadState === MediaFilterDataSource.Failed
            }
            ListView {
                id: values

                readonly property int lineHeight: 40
                readonly property real openHeight: Math.min(6.5, count) * lineHeight

                width: parent.width
                height: entry.isOpen ? openHeight : 0
                onHeightChanged: if (entry.isOpen && height === openHeight) revealing.start()
                Timer { id: revealing; interval: 0; onTriggered: frame.reveal(entry) }
                visible: height > 0
                enabled: entry.isOpen
                activeFocusOnTab: true
                clip: true
                model: entry.item.values
                // A library has thousands of actors.
                Keys.onPressed: event => {
                    const page = Math.floor(height / lineHeight)
                    const rows = { [Qt.Key_Home]: 0, [Qt.Key_End]: count - 1, [Qt.Key_PageUp]: currentIndex - page,
                        [Qt.Key_PageDown]: currentIndex + page }
                    const row = rows[event.key] ?? entry.item.FindValue(event.text, currentIndex)
                    event.accepted = row >= 0 || event.key === Qt.Key_PageUp
                    if (event.accepted) currentIndex = Math.max(0, Math.min(count - 1, row))
                }
                highlightMoveDuration: 0
                cacheBuffer: 0      // delegates that are created in the background cause warnings when the popup closes
                boundsBehavior: Flickable.StopAtBounds
                ScrollBar.vertical: SlimScrollBar { inset: 0; stays: true }

                Behavior on height {
                    SequentialAnimation {
                        PauseAnimation { duration: entry.isOpen ? frame.pause : 0 }
                        NumberAnimation { duration: frame.move; easing.type: Theme.travel }
                    }
                }

                delegate: Tick {
                    required property MediaFilterValueDataSource item

                    x: Theme.s2
                    width: values.width - 2 * x
                    height: values.lineHeight
                    activeFocusOnTab: false
                    text: item.title
                    checked: item.isEnabled
                    onToggled: frame.filters.ToggleValue(item)
                }
            }
        }
    }
}
