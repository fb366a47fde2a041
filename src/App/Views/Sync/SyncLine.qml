import Tavu.App

// A row for a sync item, or for one of its media, with its progress.
ItemRow {
    required property SyncLineDataSource item

    pictureHeight: 80
    ratio: item.shape === SyncLineDataSource.Poster ? Theme.posterRatio
        : item.shape === SyncLineDataSource.Scene ? Theme.sceneRatio
        : 1
    picture: item.image
    glyph: item.glyph
    title: Texts.capitalised(item.title)
    subtitle: Texts.capitalised(item.subtitle)
    detail: Texts.capitalised(item.status)
    detailColor: item.isStatusHighlighted ? Theme.text : softColor
    progress: item.isProgressBarVisible ? item.progress / item.progressMaximum : 0
}
