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
        property string spoken                 // for screen readers: "Rating: %1"

        spacing: 6
        visible: text

        Icon { id: sign; anchors.verticalCenter: parent.verticalCenter; size: 16; color: Theme.textSoft }
        PlainText {
            id: words
            font: Theme.body
            color: Theme.textSoft
            Accessible.name: parent.spoken.arg(text)
        }
    }

    Rating {
        glyph: line.ratings?.criticsGlyph ?? ""
        text: line.ratings?.critics ?? ""
        spoken: qsTr("Rating: %1")
    }
    Rating {
        glyph: line.ratings?.audienceGlyph ?? ""
        text: line.ratings?.audience ?? ""
        spoken: qsTr("Audience rating: %1")
    }
}
