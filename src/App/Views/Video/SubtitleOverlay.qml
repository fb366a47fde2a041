import QtQuick
import Tavu.App

// The subtitles of a film, over its picture.
Item {
    id: overlay

    property VideoSubtitles subtitles
    property real coveredHeight: 0             // the height of the controls at the bottom

    PlainText {
        anchors {
            horizontalCenter: parent.horizontalCenter
            bottom: parent.bottom
            bottomMargin: Math.max(overlay.coveredHeight, overlay.height * 0.06)
        }
        width: Math.min(implicitWidth, overlay.width * 0.9)
        visible: text !== ""
        text: overlay.subtitles ? overlay.subtitles.text : ""
        wrapMode: Text.Wrap
        horizontalAlignment: Text.AlignHCenter
        color: "white"
        style: Text.Outline
        styleColor: "black"
        font.pixelSize: Math.max(10, overlay.height * 0.05 * (overlay.subtitles ? overlay.subtitles.size : 100) / 100)
        font.weight: Font.DemiBold
    }
}
