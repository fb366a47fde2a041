#pragma once

#include <App/Binding/ProgressBarScope.h>
#include <App/Model/Items/NumberedEpisodeDataSource.h>
#include <App/Pages/Lists/ListDataSource.h>
#include <Foundation/PlayQueues/PlayQueueManager.h>

namespace Tavu {

/// The items of a play queue or a playlist, which the user can play, move and remove. Shown by a popup or a page, whose
/// `Page` it has. Main thread only.
///
/// A moved item is shown in its new place at once, while the server is told. The last answer of the server decides the
/// order.
class PlayQueuePageDataSource : public TavuItemCollectionDataSource<NumberedEpisodeDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(bool isPlaylist READ IsPlaylist NOTIFY propertiesChanged)
    Q_PROPERTY(bool isMusic READ IsMusic NOTIFY propertiesChanged)
    Q_PROPERTY(bool canEdit READ CanEdit NOTIFY propertiesChanged)
    Q_PROPERTY(bool canShuffle READ CanShuffle NOTIFY propertiesChanged)
    Q_PROPERTY(int currentRow READ CurrentRow NOTIFY propertiesChanged)
    Q_PROPERTY(bool isSounding READ IsSounding NOTIFY isSoundingChanged)

public:
    using Queue = std::shared_ptr<PlayQueue>;
    using Row = NumberedEpisodeDataSource;

    explicit PlayQueuePageDataSource(TavuNet::MediaType type = TavuNet::MediaType::Video) : type_(type) {}

    /// Null before the first load, and when nothing plays.
    const Queue& CurrentQueue() const { return queue_; }
    QString Title() const;
    bool IsPlaylist() const { return queue_ && queue_->IsPlaylist(); }
    bool IsMusic() const { return queue_ && queue_->Type() == TavuNet::MediaType::Music; }
    /// Whether items can be moved and removed.
    bool CanEdit() const { return !Items().IsEmpty() && Items()[0]->canEdit; }
    /// False while the queue has items that were added to be played next, since these would lose their place.
    virtual bool CanShuffle() const { return !Items().IsEmpty() && !queue_->HasUpNext(); }

    /// The row of the playing item; -1 when it is not in the list.
    int CurrentRow() const;
    /// Marks the item that plays now. `playing` is its queue entry, which may have been removed from the queue; without
    /// it, the selected item counts as playing.
    void Follow(std::optional<int> playing = {});
    /// Whether the playing item can be heard at the moment. The player sets this.
    bool IsSounding() const { return isSounding_; }
    void SetSounding(bool isSounding) {
        SetProperty(isSounding_, isSounding, &PlayQueuePageDataSource::isSoundingChanged);
    }

    /// Shows the progress of requests on this bar instead of the page's own.
    void SetProgressBar(std::shared_ptr<ReferenceCountedProgressBar> progressBar) {
        progressBar_ = std::move(progressBar);
    }

    /// Loads the playlist in `parameter` or, without one, the present queue.
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override;

    // Commands of the user. A failure is shown in a dialog.

    /// For a popup, which has to start `LoadStateAsync` itself.
    void Load(NavigationParameter parameter);
    /// Plays the list from this item on.
    Q_INVOKABLE void Play(Tavu::NumberedEpisodeDataSource* row);
    /// Plays a playlist in random order, or shuffles the present queue.
    Q_INVOKABLE void Shuffle();
    Q_INVOKABLE void Delete(Tavu::NumberedEpisodeDataSource* row);
    Q_INVOKABLE void DeletePlaylist();
    Q_INVOKABLE void PlayMusicVideo(Tavu::NumberedEpisodeDataSource* row);
    /// Adds one of the lists of songs that this song leads to (see its `related`) after the playing item.
    Q_INVOKABLE void PlayRelatedNext(Tavu::NumberedEpisodeDataSource* row, int list);
    /// Moves the item in the list while the user drags it. The server is told by `Drop`.
    Q_INVOKABLE void Move(Tavu::NumberedEpisodeDataSource* row, int place);
    /// Ends the drag.
    Q_INVOKABLE void Drop(Tavu::NumberedEpisodeDataSource* row);

    /// Loads the list again, since something else may play by now.
    void OnResumedState() override;
    void OnLoadedState() override {
        TavuItemCollectionDataSource::OnLoadedState();
        SetBreadcrumbs();  // popups have none
    }

signals:
    /// The list can be closed: something from it plays now, or the playlist does not exist any more.
    void finished();
    /// The server has refused to remove an item, which is back in this row.
    void returned(int row);
    /// The items are about to be replaced by those of the server, maybe by another part of a long queue.
    void refreshing();
    /// The list was shuffled, put back in its original order or replaced by one around another item, so the playing
    /// item has moved.
    void reordered();
    void isSoundingChanged();

protected:
    /// Asks the server for the remaining items. Until it answers, the playing item stays in view.
    void OnItemDeleted(const EventManager::Item&) override { OnResumedState(); }
    void SetBreadcrumbs() override;
    /// Shows the items of `queue`, and keeps the rows that exist already.
    void Show(Queue queue);
    /// Shows `queue`. While the server has not yet answered the user's changes, their result stays in view, unless the
    /// playing item is missing in it.
    void ShowLatest(Queue queue);
    /// Marks the line that plays.
    void ShowSelected();

private:
    using Work = std::function<Async::Task<>()>;
    /// An edit on the server: takes the queue as the previous edit has left it, and returns the changed one.
    using Edit = std::function<Async::Task<Queue>(Queue)>;

    Async::Task<> LoadOnceAsync(NavigationParameter parameter);
    Async::Task<> LoadActivePlayQueueAsync();
    /// Closes the list, because the playlist does not exist any more.
    void LeavePlaylist();
    void Renumber();
    /// False for a line that was removed: it can be pressed until the next frame. The menu of such a line passes null.
    bool IsListed(const Row* row) const;

    std::shared_ptr<ReferenceCountedProgressBar> ProgressBar() const;
    void Begin(const char* what, QString failureTitle, Work work);
    Async::Task<> RunAsync(const char* what, QString failureTitle, Work work);
    /// `entry` is the item that is changed; none when the whole list is.
    Async::Task<> EditAsync(Edit edit, std::optional<int> entry = {});
    Async::Task<Queue> PlaceAsync(Queue queue, int id, QList<int> order);
    Async::Task<Queue> MoveAsync(Queue queue, int id, std::optional<int> afterId);
    Async::Task<> RemoveAsync(int id);
    Async::Task<Queue> DeleteAsync(Queue queue, int id);
    Async::Task<Queue> ShuffleAsync(Queue queue);
    Async::Task<Queue> AddNextAsync(Queue queue, PlayQueue::Item song, QString directoryKey);
    Async::Task<> DeletePlaylistAsync();
    Async::Task<> PlayQueueAsync(int playQueueItemId);
    Async::Task<> PlayPlaylistAsync(PlayQueue::Item first, bool shuffle);

    const TavuNet::MediaType type_;
    Queue queue_;
    PlayQueue::Item requestedPlaylist_;  ///< the playlist that `Load` is loading; null without one
    std::optional<int> playing_;         ///< see `Follow`
    bool isSounding_ = false;
    std::shared_ptr<ReferenceCountedProgressBar> progressBar_;
    int pendingChanges_ = 0;    ///< edits that the server has not answered, and items that the user is dragging
    QSet<int> misplaced_;       ///< items that the server has failed to move, and has in another place
    bool isReordered_ = false;  ///< see `reordered`
};

}  // namespace Tavu
