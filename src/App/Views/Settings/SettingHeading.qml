import QtQuick
import Tavu.App

// What the settings below it are about.
PlainText {
    required property SettingLine line

    topPadding: Theme.s4
    text: line.title
    font: Theme.badge
    color: Theme.textFaint
    horizontalAlignment: Text.AlignLeft
    Accessible.role: Accessible.Heading
}
