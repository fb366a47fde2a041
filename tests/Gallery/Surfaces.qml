import QtQuick
import Tavu.App

// Progress indicators, and containers such as bars, popups and panels.
Item {
    id: page

    CommandBar {
        anchors { right: parent.right; rightMargin: Theme.pageMargin }
        commands: [Command { text: "Play"; glyph: "play-fill" },
            Command { text: "Search"; glyph: "search"; isToggled: true }]
        more: [Command { text: "Delete" }]
    }

    Column {
        x: Theme.pageMargin
        width: 560
        spacing: Theme.s5

        Trail { places: ["Movies"] }
        Trail { places: ["Shows", "The Varne Inquiry", "Season 2"] }
        Row {
            spacing: Theme.s4
            ProgressRing { value: 0 }
            ProgressRing { value: 0.29 }
            ProgressRing { value: 1 }
            ProgressRing { value: 0.4; hasText: false }
            ProgressRing { value: 0.3; thickness: 48; hasText: false }
        }
        Row { spacing: Theme.s2; Tag { text: "1080p" } Tag { text: "H.264" } PlayingGlyph {} }
        BusyLine { width: parent.width }
        PageMessage {
            glyph: "collection-play"
            title: "No playlists yet"
            text: "Add any film or song to a list of your own from its menu."
        }
        PopupFrame {
            heading: "Sync this film"
            busy: true
            buttons: [ActionButton { text: "Cancel"; flat: true }, ActionButton { text: "Sync"; highlighted: true }]

            Setting {
                width: parent.width
                title: "Only over Wi-Fi"
                hint: "Films wait until there is a connection that costs nothing."
                Toggle { checked: true }
            }
            Setting { width: parent.width; title: "Quality"; Select { model: ["Original", "720p"] } }
        }
    }
    SidePanel {
        anchors { right: parent.right; top: parent.top; topMargin: 64; bottom: parent.bottom }
        heading: "Settings"
        implicitWidth: 320
        busy: true
    }
}
