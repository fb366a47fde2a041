import Tavu.App

// A short video that belongs to something: a trailer, a music video.
MediaTile {
    required property ExtraDataSource item

    implicitWidth: Theme.sceneWidth
    ratio: Theme.sceneRatio
    title: item.title
    subtitle: item.subtitle
    picture: item.image
}
