#pragma once

#include <App/Binding/ProgressBarScope.h>
#include <App/Model/Items/NumberedEpisodeDataSource.h>
#include <App/Pages/Lists/ListDataSource.h>
#include <Foundation/PlayQueues/PlayQueueManager.h>

namespace Tavu {

/// What plays one after the other, or what is in a playlist: people see them, put them in another order, take
/// some out, and go on with any of them. A popup or a page shows it, whose `Page` it has. Main thread only.
///
/// A line that was moved stands in its new place at once, and the server is told. What it answers last counts.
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
    /// Lines can be moved and taken out.
    bool CanEdit() const { return !Items().IsEmpty() && Items()[0]->canEdit; }
    /// What was added to be played next would lose its place.
    virtual bool CanShuffle() const { return !Items().IsEmpty() && !queue_->HasUpNext(); }

    /// The line that plays; -1 when it is none of them.
    int CurrentRow() const;
    /// Something else may play by now. Whoever plays names the entry, which may have been taken out; without that the
    /// selected one counts.
    void Follow(std::optional<int> playing = {});
    /// It can be heard just now. Whoever plays it says so.
    bool IsSounding() const { return isSounding_; }
    void SetSounding(bool isSounding) {
        SetProperty(isSounding_, isSounding, &PlayQueuePageDataSource::isSoundingChanged);
    }

    /// Where its progress shows, other than on the page.
    void SetProgressBar(std::shared_ptr<ReferenceCountedProgressBar> progressBar) {
        progressBar_ = std::move(progressBar);
    }

    /// A playlist when `parameter` is one, else the queue that plays.
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override;

    // What the user wants. What fails is told in a dialog.

    /// For whoever is no page that loads its data: see `LoadStateAsync`.
    void Load(NavigationParameter parameter);
    /// Goes on with this line.
    Q_INVOKABLE void Play(Tavu::NumberedEpisodeDataSource* row);
    /// A playlist is played in a random order, a queue is put in one.
    Q_INVOKABLE void Shuffle();
    Q_INVOKABLE void Delete(Tavu::NumberedEpisodeDataSource* row);
    Q_INVOKABLE void DeletePlaylist();
    Q_INVOKABLE void PlayMusicVideo(Tavu::NumberedEpisodeDataSource* row);
    /// One of the lists of songs that this one leads to (see its `related`) is to be heard after what plays.
    Q_INVOKABLE void PlayRelatedNext(Tavu::NumberedEpisodeDataSource* row, int list);
    /// To another place in the list, as long as the user holds it.
    Q_INVOKABLE void Move(Tavu::NumberedEpisodeDataSource* row, int place);
    /// He has let go of it.
    Q_INVOKABLE void Drop(Tavu::NumberedEpisodeDataSource* row);

    /// Something else plays by now.
    void OnResumedState() override;
    void OnLoadedState() override {
        TavuItemCollectionDataSource::OnLoadedState();
        SetBreadcrumbs();  // which popups have not
    }

signals:
    /// Something plays now, or there is no such playlist any more: whoever shows the list can close it.
    void finished();
    /// The server keeps a line that somebody wanted to remove: it is here again.
    void returned(int row);
    /// The lines are about to be as the server has them: maybe another part of a long queue.
    void refreshing();
    /// The list was shuffled, or put back in its order: what plays is elsewhere in it.
    void reordered();
    void isSoundingChanged();

protected:
    /// Its server knows what is left. Until it answers, what plays stays in sight.
    void OnItemDeleted(const EventManager::Item&) override { OnResumedState(); }
    void SetBreadcrumbs() override;
    /// Keeps the lines that are there already.
    void Show(Queue queue);
    /// The user's own changes stay in sight until the server has answered them, unless what plays would be missing.
    void ShowLatest(Queue queue);
    /// Marks the line that plays.
    void ShowSelected();

private:
    using Work = std::function<Async::Task<>()>;
    /// Gets the queue that the user changed, as the edit before has left it.
    using Edit = std::function<Async::Task<Queue>(Queue)>;

    Async::Task<> LoadOnceAsync(NavigationParameter parameter);
    Async::Task<> LoadActivePlayQueueAsync();
    /// It does not exist any more.
    void LeavePlaylist();
    void Renumber();

    std::shared_ptr<ReferenceCountedProgressBar> ProgressBar() const;
    void Begin(const char* what, QString failureTitle, Work work);
    Async::Task<> RunAsync(const char* what, QString failureTitle, Work work);
    /// `entry` is what it changes; none when that is all of it.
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
    PlayQueue::Item requestedPlaylist_;  ///< the playlist that `Load` is to bring; null for none
    std::optional<int> playing_;         ///< see `Follow`
    bool isSounding_ = false;
    std::shared_ptr<ReferenceCountedProgressBar> progressBar_;
    int pendingChanges_ = 0;    ///< edits that it has yet to answer, and lines that the user holds
    QSet<int> misplaced_;       ///< lines that the server did not move: they are not where the user sees them
    bool isReordered_ = false;  ///< see `reordered`
};

}  // namespace Tavu
