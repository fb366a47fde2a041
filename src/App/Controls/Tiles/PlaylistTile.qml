import Tavu.App

// A playlist, as the picture that the server puts together from its items.
ItemTile {
    implicitWidth: Theme.coverWidth
    ratio: 1
    subtitle: itemProgress?.friendlyDuration ?? ""
    picture: item.compositeImage
    fresh: false
    badge: item.isSmart ? "stars" : ""
}
