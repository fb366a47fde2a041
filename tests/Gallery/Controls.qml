import QtQuick
import QtQuick.Controls.Basic
import Tavu.App

// Buttons, switches, text fields and choices. The last column shows them disabled.
Flickable {
    id: page

    contentHeight: rows.height + 2 * Theme.pageMargin

    component Line: Row {
        id: line
        property string name
        property Component control
        spacing: Theme.s5

        PlainText {
            width: 120
            anchors.verticalCenter: parent.verticalCenter
            text: line.name
            font: Theme.caption
            color: Theme.textSoft
        }
        Item { width: 300; height: on.height; Loader { id: on; sourceComponent: line.control } }
        Loader { sourceComponent: line.control; enabled: false }
    }

    Column {
        id: rows
        x: Theme.pageMargin
        y: Theme.pageMargin
        spacing: Theme.s3

        Line { name: "Main action"; control: ActionButton { glyph: "play-fill"; text: "Play"; highlighted: true } }
        Line { name: "Action"; control: ActionButton { text: "Trailer" } }
        Line { name: "Quiet action"; control: ActionButton { glyph: "chevron-left"; text: "Movies"; flat: true } }
        Line {
            name: "Symbols"
            control: Row {
                IconButton { glyph: "search"; text: "Search" }
                IconButton { glyph: "x-lg"; text: "Close"; flat: false }
            }
        }
        Line {
            name: "Chips"
            control: Row {
                spacing: Theme.s2
                Chip { text: "Year"; endGlyph: "chevron-down"; checked: true }
                Chip { text: "Title"; endGlyph: "chevron-down" }
            }
        }
        Line {
            name: "Places"
            control: Column {
                NavEntry { glyph: "film"; text: "Movies"; chosen: true }
                NavEntry { glyph: "search"; text: "Search" }
            }
        }
        Line { name: "Tabs"; control: Tabs { labels: ["Browse", "Discover"]; leftPadding: 0 } }
        Line {
            name: "Switch"
            control: Row {
                spacing: Theme.s3
                Toggle { checked: true; Accessible.name: "On" }
                Toggle { Accessible.name: "Off" }
            }
        }
        Line {
            name: "Choice"
            control: Column { Choice { text: "Original quality"; checked: true } Choice { text: "Convert" } }
        }
        Line { name: "Ticks"; control: Column { Tick { text: "Drama"; checked: true } Tick { text: "Mystery" } } }
        Line { name: "Slider"; control: Range { value: 0.6; Accessible.name: "Volume" } }
        Line { name: "Text"; control: SearchBox {} }
        Line {
            name: "Text, wrong"
            control: Item {
                implicitWidth: 280
                implicitHeight: 64
                TextBox { placeholderText: "Email address"; text: "ada@"; problem: "This is no e-mail address" }
            }
        }
        Line {
            name: "List of values"
            control: Row {
                spacing: Theme.s3
                Select { width: 160; model: ["8 Mbps, 1080p", "4 Mbps, 720p", "2 Mbps, 480p"] }
                Select { width: 120; flat: true; model: ["Quiet", "Quieter"] }
            }
        }
        Line {
            name: "Menu"
            control: ActionButton {
                id: opener
                text: "Subtitles"
                onClicked: menu.open()

                ActionMenu {
                    id: menu
                    y: opener.height
                    choices: [{ name: "English", isChosen: true }, { name: "Norwegian", isChosen: false }]
                    textRole: "name"
                    checkedRole: "isChosen"

                    Action { text: "Search for more"; icon.name: "search" }
                    Action { text: "Off"; enabled: false }
                    ActionMenu { title: "Size"; choices: ["Small", "Large"] }
                }
            }
        }
    }
}
