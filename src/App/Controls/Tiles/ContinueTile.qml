import Tavu.App

// The tile of a video that was begun: a scene from it, and how many minutes are left.
ItemTile {
    implicitWidth: Theme.sceneWidth
    ratio: Theme.sceneRatio
    subtitle: {
        const left = itemProgress ? qsTr("%1 mins left").arg(itemProgress.timeRemaining) : ""
        return [item.subtitle, left].filter(text => text).join(" · ")
    }
    picture: item.art
    fresh: false
}
