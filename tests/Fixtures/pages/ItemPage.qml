import QtQuick
import Tavu.App

// Stands in for the page of a film or an album.
Column {
    required property PageBase page

    spacing: Theme.s4
    padding: Theme.pageMargin

    ActionButton { text: "Play"; focus: true }
    TextBox { placeholderText: "Title" }
    TextBox { placeholderText: "PIN"; echoMode: TextInput.Password }
}
