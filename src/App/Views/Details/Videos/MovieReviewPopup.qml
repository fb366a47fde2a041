import QtQuick
import Tavu.App

PopupFrame {
    id: frame

    required property var popup
    readonly property ReviewDataSource review: popup.review

    implicitWidth: 560
    isBrief: true
    heading: review.author
    buttons: [
        ActionButton {
            text: qsTr("Read full review")
            visible: frame.popup.hasLink
            onClicked: frame.popup.OpenLink()
        },
        ActionButton {
            highlighted: true
            text: qsTr("OK")
            onClicked: frame.popup.Close()
            Component.onCompleted: forceActiveFocus(Qt.PopupFocusReason)
        }
    ]

    Column {
        width: parent.width
        spacing: Theme.s4

        Row {
            id: origin
            width: parent.width
            spacing: Theme.s2
            Icon {
                id: sign
                anchors.verticalCenter: parent.verticalCenter
                glyph: frame.review.glyph
                size: 18
                color: Theme.textSoft
            }
            PlainText {
                width: origin.width - sign.width - origin.spacing
                text: frame.review.source
                font: Theme.caption
                color: Theme.textSoft
                wrapMode: Text.WordWrap
                horizontalAlignment: Text.AlignLeft
            }
        }
        Paragraphs { width: parent.width; text: frame.review.text; color: Theme.text }
    }
}
