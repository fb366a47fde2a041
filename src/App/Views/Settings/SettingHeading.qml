import QtQuick
import Tavu.App

// The heading of the settings below it.
PlainText {
    required property SettingLine line

    topPadding: parent?.y > 0 ? Theme.s4 : 0
    text: line.title
    font: Theme.badge
    color: Theme.textFaint
    horizontalAlignment: Text.AlignLeft
    Accessible.role: Accessible.Heading
}
