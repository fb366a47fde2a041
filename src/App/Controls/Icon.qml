import QtQuick
import QtQuick.Controls.impl
import Tavu.App

// A one-coloured symbol from the icon set, drawn sharp at its size.
IconImage {
    property string glyph
    property int size: 20

    source: glyph ? Theme.icon(glyph, LayoutMirroring.enabled) : ""
    sourceSize { width: size; height: size }
    color: Theme.text
}
