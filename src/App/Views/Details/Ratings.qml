import QtQuick
import Tavu.App

// The ratings of critics and, where known, of the audience: each a symbol for good or bad, and a percentage.
Row {
    id: line

    property ItemRatings ratings               // null for items without ratings

    spacing: Theme.s3
    visible: ratings !== null && (ratings.critics !== "" || ratings.audience !== "")

    component Rating: Row {
        property alias glyph: sign.glyph
        property alias text: words.text

        spacing: 6
        visible: text

        Icon { id: sign; anchors.verticalCenter: parent.verticalCenter; size: 16; color: Theme.textSoft }
        PlainText { id: words; font: Theme.body; color: Theme.textSoft }
    }

    Rating { glyph: line.ratings?.criticsGlyph ?? ""; text: line.ratings?.critics ?? "" }
    Rating { glyph: line.ratings?.audienceGlyph ?? ""; text: line.ratings?.audience ?? "" }
}
