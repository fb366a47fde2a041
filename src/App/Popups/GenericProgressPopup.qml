import QtQuick
import Tavu.App

PopupFrame {
    required property var popup

    isBrief: true
    heading: popup.title
    busy: true
    Accessible.role: Accessible.ProgressBar
    Accessible.name: popup.title
}
