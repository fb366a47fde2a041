import QtQuick
import Tavu.App

SidePanel {
    objectName: "panel"
    tools: IconButton { glyph: "search"; text: "What to search" }

    ActionButton { text: "All results"; focus: true }
}
