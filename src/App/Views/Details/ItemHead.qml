pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// The head of an item's page: picture, title, a line of facts, commands and summary. In a narrow window the picture is
// smaller, the summary runs below picture and title, and the commands are in the app bar.
FocusScope {
    id: head

    required property PageBase page
    property real margin: Theme.pageMargin
    property string picture
    property string poster             // of the show, shown beside the picture of an episode
    property real ratio: Theme.posterRatio
    property bool round: false
    property string glyph: "film"
    property ItemProgressDataSource itemProgress
    property string parentTitle        // the show of a season, the artist of an album
    property string title
    property var facts: []             // short texts, joined by dots; a line breaks after a dot, not before it
    property ItemRatings ratings
    property var badges: []            // pictures
    property var people: []            // pairs of a label and names
    property string summary
    property int namedCommands: 2      // so many of the commands show their names; the others are symbols
    property alias choices: pickers.data

    // At most.
    property int pictureWidth: ratio > 1 ? (Theme.narrow ? 152 : poster ? 560 : 400) : Theme.narrow ? 112 : 256
    readonly property PageCommands commands: page.chrome.commands

    // Isolates the text direction of a fact (Unicode FSI and PDI). Otherwise the numbers after an Arabic date would
    // become part of it.
    function isolate(fact: string): string { return "\u2068" + fact + "\u2069" }

    // Takes the keyboard focus. From below, the nearest controls are the choices of audio and subtitles.
    function enter(x: real, fromBelow: bool) {
        if (!fromBelow || !TwoDimensionalKeyboardNavigation.Move(pickers, Qt.Key_Up))
            nextItemInFocusChain(true).forceActiveFocus(Qt.TabFocusReason)
    }

    // For Up, from below the commands: leads back to the command that Down came from, or to the first one. The nearest
    // may be "Mark watched", which forgets where the film was left.
    function returnToCommands(): bool {
        const isReady = button => button !== null && button.visible && button.enabled
        const command = isReady(buttons.last) ? buttons.last : all.itemAt(0)
        if (!isReady(command))
            return false
        command.forceActiveFocus(Qt.OtherFocusReason)
        return true
    }

    focus: true                        // on the first command, or on the head where that is in the app bar
    implicitHeight: Math.max(frame.y + frame.height, story.y + story.height)
    // Arrow keys move between the commands and the choices of audio and subtitles first, and then to the next row of
    // the page.
    Keys.onPressed: event => event.accepted = !(event.modifiers & ~Qt.KeypadModifier) &&
        TwoDimensionalKeyboardNavigation.Move(head, event.key)

    Item {
        id: frame
        readonly property bool hasPoster: head.poster !== "" && width > 320         // room for both
        anchors { left: parent.left; leftMargin: head.margin; top: parent.top; topMargin: Theme.s3 }
        width: Math.min(head.pictureWidth, Math.round((head.width - 2 * head.margin) * 0.4))
        height: hasPoster ? Math.round((width - Theme.s3) / (head.ratio + Theme.posterRatio))
            : Math.round(width / head.ratio)

        Picture {
            id: show
            anchors { left: parent.left; top: parent.top; bottom: parent.bottom }
            width: Math.round(height * Theme.posterRatio)
            source: head.poster
            visible: frame.hasPoster
        }
        Picture {
            id: picture
            anchors {
                left: frame.hasPoster ? show.right : parent.left
                leftMargin: frame.hasPoster ? Theme.s3 : 0
                right: parent.right
                top: parent.top
                bottom: parent.bottom
            }
            source: head.picture
            glyph: head.glyph
            radius: head.round ? width / 2 : Theme.radius
        }
        ProgressLine {
            anchors { left: picture.left; right: picture.right; bottom: parent.bottom; margins: Theme.s3 }
            visible: head.itemProgress?.isProgressVisible ?? false
            value: head.itemProgress?.progressRatio ?? 0
        }
    }

    Column {
        id: texts
        anchors {
            left: frame.right
            leftMargin: Theme.narrow ? Theme.s4 : Theme.s7
            right: parent.right
            rightMargin: head.margin
            top: frame.top
        }
        spacing: Theme.s2

        PlainText {
            width: parent.width
            text: head.parentTitle
            font: Theme.strong
            color: Theme.textSoft
            elide: Text.ElideRight
            horizontalAlignment: Text.AlignLeft
            visible: text
        }
        PlainText {
            anchors.left: parent.left
            width: Math.min(parent.width, 840)
            text: head.title
            font: Theme.narrow || texts.width < 360 ? Theme.headline : Theme.display
            color: Theme.text
            wrapMode: Text.Wrap
            maximumLineCount: Theme.narrow ? 3 : 2
            elide: Text.ElideRight
            horizontalAlignment: Text.AlignLeft
            Accessible.role: Accessible.Heading
        }
        Flow {
            width: parent.width
            spacing: Theme.s3

            PlainText {
                // The `implicitWidth` would be a binding loop: it changes a little where the text is broken.
                width: Math.min(Math.ceil(facts.advanceWidth + 1), parent.width)
                text: facts.text
                font: facts.font
                color: Theme.textSoft
                wrapMode: Text.Wrap
                horizontalAlignment: Text.AlignLeft
                visible: text

                TextMetrics {
                    id: facts
                    font: Theme.body
                    text: head.facts.filter(fact => fact).map(head.isolate).join("\u00a0\u00a0·  ")
                }
            }
            Ratings { ratings: head.ratings }
            Repeater {
                model: head.badges.filter(badge => badge)
                Badge { required property string modelData; source: modelData }
            }
        }
        Flow {
            id: buttons
            property Item last                         // that had the keyboard focus
            width: parent.width
            topPadding: Theme.s3
            spacing: Theme.s3
            visible: !Theme.narrow
            enabled: visible                           // an invisible button would keep the focus
            // also while a selection replaces the commands
            height: Math.max(implicitHeight, topPadding + Theme.control)

            Repeater {
                id: all
                model: head.commands?.narrowCommands ?? []

                ActionButton {
                    id: button
                    required property Command modelData
                    required property int index
                    objectName: modelData?.name ?? ""
                    focus: index === 0
                    highlighted: index === 0
                    glyph: modelData?.glyph ?? ""
                    text: modelData?.text ?? ""
                    toolTip: round ? modelData?.toolTip ?? "" : ""
                    Accessible.name: modelData?.toolTip ?? ""
                    display: index < head.namedCommands || (modelData?.isTextNeeded ?? false)
                        ? AbstractButton.TextBesideIcon
                        : AbstractButton.IconOnly
                    enabled: modelData?.isEnabled ?? false
                    visible: !(modelData?.isHidden ?? true)
                    foreground: highlighted ? Theme.accentInk : modelData?.isToggled ? Theme.accent : Theme.text
                    TavuMetricsBehavior.action: objectName
                    onActiveFocusChanged: if (activeFocus) buttons.last = button
                    onClicked: modelData.triggered(mapToItem(null, 0, 0, width, height))
                    onDoubleClicked: {}        // a second click would hit the command that replaces this one
                }
            }
        }
    }

    Column {
        id: story
        anchors {
            left: Theme.narrow ? frame.left : texts.left
            right: texts.right
            top: Theme.narrow && frame.height > texts.height ? frame.bottom : texts.bottom
            topMargin: Theme.s5
        }
        spacing: Theme.s3
        Keys.onUpPressed: event => event.accepted = !(event.modifiers & ~Qt.KeypadModifier) &&
            (TwoDimensionalKeyboardNavigation.Move(story, Qt.Key_Up) || head.returnToCommands())

        PlainText {
            id: summary
            readonly property int briefly: 4
            property bool isWhole: false

            anchors.left: parent.left
            width: Math.min(parent.width, 680)
            text: head.summary
            font: Theme.body
            color: Theme.text
            lineHeight: 1.4
            wrapMode: Text.WordWrap
            maximumLineCount: isWhole ? 1000 : briefly
            elide: Text.ElideRight
            horizontalAlignment: Text.AlignLeft
            visible: text
        }
        ActionButton {
            anchors { left: parent.left; leftMargin: -leftPadding }
            flat: true
            text: summary.isWhole ? qsTr("Read less") : qsTr("Read more")
            visible: summary.truncated || summary.lineCount > summary.briefly
            onClicked: summary.isWhole = !summary.isWhole
        }
        Repeater {
            model: head.people.filter(line => line[1])

            Row {
                id: line
                required property var modelData
                width: parent.width
                PlainText {
                    id: label
                    width: 104 * Theme.textScale
                    text: line.modelData[0]
                    font: Theme.caption
                    color: Theme.textSoft
                    elide: Text.ElideRight
                    horizontalAlignment: Text.AlignLeft
                }
                PlainText {
                    width: Math.min(parent.width, 680) - label.width
                    text: line.modelData[1]
                    font: Theme.caption
                    color: Theme.text
                    wrapMode: Text.Wrap
                    maximumLineCount: Theme.narrow ? 3 : 1
                    elide: Text.ElideRight
                    horizontalAlignment: Text.AlignLeft
                }
            }
        }
        Item {
            width: parent.width
            height: pickers.height
            visible: pickers.children.length > 0

            Flow { id: pickers; anchors { left: parent.left; right: parent.right; leftMargin: -Theme.s4 } }
        }
    }
}
