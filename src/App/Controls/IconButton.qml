import QtQuick.Templates
import Tavu.App

// A symbol to press, as in the corner of a page.
ActionButton {
    display: AbstractButton.IconOnly
    flat: true
}
