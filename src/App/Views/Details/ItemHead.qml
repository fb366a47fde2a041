pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// The head of a page about one thing: picture, title, one line of facts, what one can do, and the story.
// In a narrow window the picture moves beside the title, the rest runs below both, and what one can do
// stands in the bar of the page.
FocusScope {
    id: head

    required property PageBase page
    property real margin: Theme.pageMargin
    property string picture
    property string poster             // of the show, beside the still of an episode
    property real ratio: Theme.posterRatio
    property bool round: false
    property string glyph: "film"
    property ItemProgressDataSource itemProgress
    property string over               // where it belongs: the show of a season, the artist of an album
    property string title
    property var facts: []             // short texts, joined by dots, which stay with what follows
    property ItemRatings ratings
    property var badges: []            // pictures
    property var people: []            // pairs of label and names
    property string summary
    property int namedCommands: 2      // the first ones show their names
    property alias choices: pickers.data

    property int pictureWidth: ratio > 1 ? (Theme.narrow ? 152 : poster ? 560 : 400) : Theme.narrow ? 112 : 256       // if there is room
    readonly property PageCommands commands: page.wishes.commands

    // Arabic dates draw in the numbers that follow them.
    function apart(fact: string): string { return "\u2068" + fact + "\u2069" }

    // From below first to the choices.
    function enter(x: real, fromBelow: bool) {
        if (!fromBelow || !TwoDimensionalKeyboardNavigation.Move(pickers, Qt.Key_Up))
            nextItemInFocusChain(true).forceActiveFocus(Qt.TabFocusReason)
    }

    focus: true                        // the page begins at its first command or, where that is in the bar, at its top
    implicitHeight: Math.max(frame.y + frame.height, story.y + story.height)
    // From what one can do to the choices below it, before the keyboard leaves for the next row of the page.
    Keys.onPressed: event => event.accepted = !(event.modifiers & ~Qt.KeypadModifier) && TwoDimensionalKeyboardNavigation.Move(head, event.key)

    Item {
        id: frame
        readonly property bool hasPoster: head.poster !== "" && width > 320         // or both would be too small
        anchors { left: parent.left; leftMargin: head.margin; top: parent.top; topMargin: Theme.s3 }
        width: Math.min(head.pictureWidth, Math.round((head.width - 2 * head.margin) * 0.4))
        height: hasPoster ? Math.round((width - Theme.s3) / (head.ratio + Theme.posterRatio)) : Math.round(width / head.ratio)

        Picture {
            id: show
            anchors { left: parent.left; top: parent.top; bottom: parent.bottom }
            width: Math.round(height * Theme.posterRatio)
            source: head.poster
            visible: frame.hasPoster
        }
        Picture {
            id: picture
            anchors { left: frame.hasPoster ? show.right : parent.left; leftMargin: frame.hasPoster ? Theme.s3 : 0; right: parent.right; top: parent.top; bottom: parent.bottom }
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
        anchors { left: frame.right; leftMargin: Theme.narrow ? Theme.s4 : Theme.s7; right: parent.right; rightMargin: head.margin; top: frame.top }
        spacing: Theme.s2

        PlainText { width: parent.width; text: head.over; font: Theme.strong; color: Theme.textSoft; elide: Text.ElideRight; horizontalAlignment: Text.AlignLeft; visible: text }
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

            PlainText { width: Math.min(implicitWidth, parent.width); text: head.facts.filter(fact => fact).map(head.apart).join("  ·\u00a0\u00a0"); font: Theme.body; color: Theme.textSoft; wrapMode: Text.Wrap; horizontalAlignment: Text.AlignLeft; visible: text }
            Ratings { ratings: head.ratings }
            Repeater {
                model: head.badges.filter(badge => badge)
                Badge { required property string modelData; source: modelData }
            }
        }
        Flow {
            width: parent.width
            topPadding: Theme.s3
            spacing: Theme.s3
            visible: !Theme.narrow
            enabled: visible                           // or the first one would keep the keyboard
            height: Math.max(implicitHeight, topPadding + Theme.control)       // also while a selection has other commands

            Repeater {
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
                    display: index < head.namedCommands || (modelData?.isTextNeeded ?? false) ? AbstractButton.TextBesideIcon : AbstractButton.IconOnly
                    enabled: modelData?.isEnabled ?? false
                    visible: !(modelData?.isHidden ?? true)
                    foreground: highlighted ? Theme.accentInk : modelData?.isToggled ? Theme.accent : Theme.text
                    TavuMetricsBehavior.action: objectName
                    onClicked: modelData.triggered(mapToItem(null, 0, 0, width, height))
                    onDoubleClicked: {}        // is one click, or it would undo itself: "Unwatched" takes the place of "Watched"
                }
            }
        }
    }

    Column {
        id: story
        anchors { left: Theme.narrow ? frame.left : texts.left; right: texts.right; top: Theme.narrow && frame.height > texts.height ? frame.bottom : texts.bottom; topMargin: Theme.s5 }
        spacing: Theme.s3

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
                PlainText { id: label; width: 104 * Theme.textScale; text: line.modelData[0]; font: Theme.caption; color: Theme.textSoft; elide: Text.ElideRight; horizontalAlignment: Text.AlignLeft }
                PlainText { width: Math.min(parent.width, 680) - label.width; text: line.modelData[1]; font: Theme.caption; color: Theme.text; elide: Text.ElideRight; horizontalAlignment: Text.AlignLeft }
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
