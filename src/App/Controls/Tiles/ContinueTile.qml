import Tavu.App

// Something to go on with: a scene, and how long it still takes.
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
