import Tavu.App

// The tile of a video that was begun: a scene from it, and how many minutes are left.
ItemTile {
    implicitWidth: Theme.sceneWidth
    ratio: Theme.sceneRatio
    subtitle: {
        // Without a known length there is no progress. The last seconds count as a minute.
        const minutes = itemProgress?.timeRemaining || (itemProgress?.progressRatio > 0 ? 1 : 0)
        const left = !minutes ? "" : minutes === 1 ? qsTr("1 min left") : qsTr("%1 mins left").arg(minutes)
        return [item.subtitle, left].filter(text => text).join(" · ")
    }
    picture: item.art
    fresh: false
}
