import QtQuick
import Tavu.App

// A channel of the channel store. A tick marks installed channels.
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
