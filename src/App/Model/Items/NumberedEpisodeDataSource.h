#pragma once

#include "PlayQueueItemDataSource.h"

namespace Tavu {

/// A line of a play queue or playlist, with its number there. Main thread only.
class NumberedEpisodeDataSource : public Tavu::PlayQueueItemDataSource {  // qmllint needs the namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(int number READ Number NOTIFY numberChanged)
    Q_PROPERTY(bool isCurrentPlayQueueItem READ IsCurrentPlayQueueItem NOTIFY isCurrentPlayQueueItemChanged)
    Q_PROPERTY(bool canEdit MEMBER canEdit CONSTANT)
    Q_PROPERTY(bool hasMusicVideo READ HasMusicVideo NOTIFY propertiesChanged)
    Q_PROPERTY(QStringList related READ Related NOTIFY propertiesChanged)

public:
    NumberedEpisodeDataSource(std::shared_ptr<TavuNet::TavuItem> item, int number)
        : PlayQueueItemDataSource(std::move(item)), number_(number) {}

    int Number() const { return number_; }
    void SetNumber(int number) { SetProperty(number_, number, &NumberedEpisodeDataSource::numberChanged); }
    bool IsCurrentPlayQueueItem() const { return isCurrent_; }
    void SetCurrentPlayQueueItem(bool isCurrent) {
        SetProperty(isCurrent_, isCurrent, &NumberedEpisodeDataSource::isCurrentPlayQueueItemChanged);
    }
    /// The server's identifier for this line, since the same episode may be in the list twice. 0 when there is none.
    int PlayQueueOrPlaylistItemId() const { return Item() ? GetPlayQueueOrPlaylistItemId(*Item()) : 0; }
    static int GetPlayQueueOrPlaylistItemId(const TavuNet::TavuItem& item);

    bool HasMusicVideo() const {
        return Item() && Item()->Type() == TavuNet::TavuItemType::TrackItem && Item()->Has("primaryExtraKey");
    }
    /// The titles of the song lists that are related to a song, in the order of `GetPlayableDirectories`.
    QStringList Related() const;

    std::optional<int> previousNumber;  ///< while the user moves it
    bool canEdit = false;               ///< the user may move and remove it

signals:
    void numberChanged();
    void isCurrentPlayQueueItemChanged();

private:
    int number_;
    bool isCurrent_ = false;
};

}  // namespace Tavu
