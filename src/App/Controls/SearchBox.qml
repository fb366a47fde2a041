import QtQuick
import Tavu.App

// A search field: Enter submits the text, and does not reach the page unless the field is empty.
TextBox {
    id: box

    signal querySubmitted(string query)

    glyph: "search"
    isReplaced: true
    isContinued: focusReason === Qt.PopupFocusReason       // a user who comes back from the results goes on typing
    placeholderText: qsTr("Search")
    inputMethodHints: Qt.ImhNoPredictiveText

    Keys.onReturnPressed: event => submit(event)
    Keys.onEnterPressed: event => submit(event)

    function submit(event: KeyEvent) {
        event.accepted = text !== ""
        if (event.accepted && !event.isAutoRepeat)
            querySubmitted(text)
    }
}
