import QtQuick
import Tavu.App

SidePanel {
    objectName: "panel"
    tools: IconButton { glyph: "search"; text: "Search options" }

    ActionButton { text: "All results"; focus: true }
}
