import QtQuick
import QtQuick.Templates
import Tavu.App

// The tab for one of a few views of the same page.
TabButton {
    id: tab

    width: implicitContentWidth + leftPadding + rightPadding
    implicitHeight: 40
    leftPadding: Theme.narrow ? 12 : 18
    rightPadding: leftPadding
    font: Theme.label
    opacity: enabled ? 1 : Theme.disabledOpacity
    Accessible.name: text
    activeFocusOnTab: checked              // Tab leads to the current one, and arrows from there to the others

    background: Rectangle {
        radius: height / 2
        color: tab.checked ? Theme.glass : "transparent"

        StateLayer { control: tab; radius: parent.radius; gap: 1 }      // up to its neighbours
    }
    contentItem: InnerText {
        text: tab.text
        font: tab.font
        color: tab.checked ? Theme.text : Theme.textSoft
        horizontalAlignment: Text.AlignHCenter
        verticalAlignment: Text.AlignVCenter
    }
}
