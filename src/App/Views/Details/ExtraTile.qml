import Tavu.App

// The tile of an extra: a trailer, an interview, a music video.
MediaTile {
    required property ExtraDataSource item

    implicitWidth: Theme.sceneWidth
    ratio: Theme.sceneRatio
    title: item.title
    subtitle: item.subtitle
    picture: item.image
}
