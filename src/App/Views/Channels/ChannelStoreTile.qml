import QtQuick
import Tavu.App

// A channel of a store. The tick marks one that is installed.
MediaTile {
    required property ChannelStoreItemDataSource item

    implicitWidth: Theme.sceneWidth
    ratio: Theme.sceneRatio
    lines: 1
    title: item.title
    picture: item.image
    glyph: "broadcast"
    badge: item.installed ? "check-lg" : ""
    Accessible.description: item.installed ? qsTr("Installed") : ""
}
