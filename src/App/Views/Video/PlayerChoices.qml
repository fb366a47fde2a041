pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// The menu for the quality, audio and subtitles of a video. Below it stands how the server converts them.
KeyboardScroller {
    id: menu

    required property VideoPlayerPageDataSource dataSource
    required property real room            // the width that the window has for the menu
    required property Item card            // the card that contains the menu
    readonly property real columnWidth: Math.min(232, Theme.narrow ? room : (room - 2 * Theme.s3) / 3)

    component Choices: Column {
        id: choices

        property string heading
        property alias lines: list.model
        property string textRole: "formattedTitle"
        property int row: 0                // of the line that has the focus, or had it last

        signal chosen(row: int)

        width: menu.columnWidth
        // In a wide window the lists stand side by side. Up and Down stay in theirs.
        Keys.onPressed: event => {
            const isAlong = event.key === Qt.Key_Up || event.key === Qt.Key_Down
            event.accepted = !Theme.narrow && (isAlong || menu.moveAside(choices, row, event.key))
            if (event.accepted && isAlong) TwoDimensionalKeyboardNavigation.Move(choices, event.key)
        }
        function focusLine(row: int) {
            list.itemAt(Math.min(row, list.count - 1)).forceActiveFocus(Qt.OtherFocusReason)
        }

        InnerText {
            width: parent.width
            leftPadding: Theme.s3
            bottomPadding: Theme.s2
            text: choices.heading
            font: Theme.badge
            color: Theme.textFaint
            elide: Text.ElideRight
            Accessible.role: Accessible.Heading
            Accessible.name: text
        }
        Repeater {
            id: list

            ListRow {
                required property var item
                required property int index
                width: choices.width
                text: item[choices.textRole]
                mostLines: 3                   // the title of a stream stands at the end
                chosen: item.isSelected
                onActiveFocusChanged: if (activeFocus) choices.row = index
                onClicked: choices.chosen(index)
            }
        }
    }

    // Left and Right lead to the next list, also where that has fewer lines.
    function moveAside(from: Item, row: int, key: int): bool {
        const shown = Array.from(lists.children).filter(list => list.visible)
        const step = key === Qt.Key_Left ? -1 : key === Qt.Key_Right ? 1 : 0
        const next = shown[shown.indexOf(from) + (LayoutMirroring.enabled ? -step : step)]
        if (!step || !next) return false
        next.focusLine(row)
        return true
    }

    implicitWidth: columns.width
    implicitHeight: contentHeight
    contentHeight: columns.height
    interactive: contentHeight > height
    clip: interactive
    ScrollBar.vertical: CardScrollBar { card: menu.card }

    Column {
        id: columns
        spacing: Theme.s2

        Grid {
            id: lists
            columns: Theme.narrow ? 1 : 3
            spacing: Theme.s3

            Choices {
                heading: menu.dataSource.qualityMenuCaption
                lines: menu.dataSource.qualities
                textRole: "name"
                visible: menu.dataSource.qualities.count > 1
                onChosen: row => menu.dataSource.ChooseQuality(row)
            }
            Choices {
                heading: qsTr("Audio")
                lines: menu.dataSource.audioStreams
                visible: menu.dataSource.audioStreams.count > 0
                onChosen: row => menu.dataSource.ChooseAudioStream(row)
            }
            Choices {
                heading: qsTr("Subtitles")
                lines: menu.dataSource.subtitleStreams
                visible: menu.dataSource.subtitleStreams.count > 1
                onChosen: row => menu.dataSource.ChooseSubtitleStream(row)
            }
        }
        PlainText {
            width: lists.width
            leftPadding: Theme.s3
            rightPadding: Theme.s3
            text: {
                const data = menu.dataSource
                // The transcode descriptions arrive a while after a choice. Their lines are reserved, so that nothing
                // moves under the pointer.
                return [data.playbackDescription].concat(data.qualityLimitationReason || [],
                    data.videoTranscodeDescription, data.audioTranscodeDescription).join("\n")
            }
            font: Theme.caption
            color: Theme.textSoft
            wrapMode: Text.Wrap
        }
    }
}
