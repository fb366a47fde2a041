import QtQuick
import Tavu.App

// A small picture in a line of text: a studio, a content rating, "1080p". Takes almost no room while it is loading, and
// none after a failure.
BetterImage {
    height: 22
    width: hasFailed ? 0 : Math.max(1, Math.round(height * shape))
    fixedSize: Qt.size(160, height)
    isWhole: true
    visible: source
}
