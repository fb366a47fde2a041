import QtQuick
import Tavu.App

// Asks for what was typed when Enter is pressed, and keeps that key from the page then.
TextBox {
    id: box

    signal querySubmitted(string query)

    glyph: "search"
    isReplaced: focusReason !== Qt.PopupFocusReason        // whoever comes back from the results types on
    placeholderText: qsTr("Search")
    inputMethodHints: Qt.ImhNoPredictiveText

    Keys.onReturnPressed: event => submit(event)
    Keys.onEnterPressed: event => submit(event)

    function submit(event: KeyEvent) {
        event.accepted = text !== ""
        if (event.accepted)
            querySubmitted(text)
    }
}
