import QtQuick
import Tavu.App

// One film, show, album, photo or person in a row or a grid: a picture, two lines of text, and how far the viewer got.
// Only the picture grows and has the focus ring; the texts stay still. A click opens the item. The round button resumes
// playback at once.
MediaTileBase {
    id: tile

    property alias title: name.text
    property alias subtitle: facts.text
    property bool person: false

    implicitWidth: Theme.posterWidth
    ratio: Theme.posterRatio
    spacing: Theme.s3
    isMirrored: LayoutMirroring.enabled
    Accessible.role: Accessible.Button
    Accessible.name: (name.text || qsTr("Loading")) + (facts.text ? ", " + facts.text : "") +
        (badge === "film" ? qsTr(", video") : "") + seen
    Accessible.onPressAction: Click()

    frameItem: Rectangle {
        id: frame
        radius: tile.person ? width / 2 : Theme.radius
        color: image.opacity < 1 ? Theme.raised : "transparent"
    }
    imageItem: BetterImage {
        id: image
        radius: frame.radius
        fadeDuration: Theme.calm
    }
    dotItem: Rectangle { width: 6; height: 6; radius: 3; color: Theme.accent }
    titleItem: InnerText {
        id: name
        font: Theme.label
        color: Theme.text
        elide: Text.ElideRight
        horizontalAlignment: tile.person ? Text.AlignHCenter : Text.AlignLeft
    }
    subtitleItem: InnerText {
        id: facts
        font: Theme.caption
        color: Theme.textSoft
        elide: Text.ElideRight
        horizontalAlignment: name.horizontalAlignment
    }
}
