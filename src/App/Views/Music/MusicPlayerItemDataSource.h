#pragma once

#include "LyricDataSource.h"

#include <App/Binding/ObservableCollection.h>
#include <App/Model/Items/TavuItemDataSource.h>

namespace Tavu {

/// The current track as the player shows it: title, artist, album, cover and lyrics. Main thread only.
class MusicPlayerItemDataSource : public Tavu::TavuItemDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString artist READ Artist NOTIFY propertiesChanged)
    Q_PROPERTY(QString album READ Album NOTIFY propertiesChanged)
    Q_PROPERTY(QString albumArtist READ AlbumArtist NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)
    Q_PROPERTY(bool hasMusicVideo READ HasMusicVideo NOTIFY propertiesChanged)
    Q_PROPERTY(bool hasLyrics READ HasLyrics CONSTANT)
    Q_PROPERTY(Tavu::ListModel* lyrics READ Lyrics CONSTANT)
    Q_PROPERTY(Tavu::LyricDataSource* activeLyric READ ActiveLyric NOTIFY activeLyricChanged)
    Q_PROPERTY(int activeLyricRow READ ActiveLyricRow NOTIFY activeLyricChanged)

public:
    explicit MusicPlayerItemDataSource(std::shared_ptr<TavuNet::TavuItem> track);

    QString Title() const { return Item()->GetTitle(); }
    QString Artist() const;
    QString Album() const { return Item()->Get("parentTitle"); }
    QString AlbumArtist() const { return Item()->Get("grandparentTitle"); }
    QString Image() const { return GetImage(Item()); }
    /// Empty without a track.
    static QString GetImage(const std::shared_ptr<TavuNet::TavuItem>& track);
    bool HasMusicVideo() const { return !Item()->Get("primaryExtraKey").isEmpty(); }

    bool HasLyrics() const { return !lyrics_->IsEmpty(); }
    ListModel* Lyrics() const { return lyrics_.get(); }
    /// The chosen version of the lyrics; null for a track without lyrics.
    LyricDataSource* ActiveLyric() const { return activeLyric_.get(); }
    int ActiveLyricRow() const { return int(std::ranges::find(*lyrics_, activeLyric_) - lyrics_->begin()); }
    Q_INVOKABLE void ChooseLyric(int row);
    /// Loads the chosen version of the lyrics.
    void RetrieveLyric();

signals:
    void activeLyricChanged();

private:
    const std::shared_ptr<ObservableCollection<LyricDataSource>> lyrics_ =
        Async::Make<ObservableCollection<LyricDataSource>>();
    std::shared_ptr<LyricDataSource> activeLyric_;
};

}  // namespace Tavu
