import QtQuick
import Tavu.App

// A small picture that stands in a line of text: a studio, a rating, "1080p". Nothing is there until it comes,
// and no gap when it does not.
BetterImage {
    height: 22
    width: hasFailed ? 0 : Math.max(1, Math.round(height * shape))
    fixedSize: Qt.size(160, height)
    isWhole: true
    visible: source
}
