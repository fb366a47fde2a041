pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// A long text, with the same distance between its paragraphs however many empty lines separate them.
Column {
    id: paragraphs

    property string text
    property font font: Theme.body
    property color color: Theme.text

    spacing: Theme.s3

    Repeater {
        model: paragraphs.text.split("\n").filter(line => line.trim())

        PlainText {
            required property string modelData
            width: paragraphs.width
            text: modelData
            font: paragraphs.font
            color: paragraphs.color
            wrapMode: Text.WordWrap
            horizontalAlignment: Text.AlignLeft
        }
    }
}
