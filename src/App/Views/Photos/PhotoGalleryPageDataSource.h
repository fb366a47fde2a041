#pragma once

#include "PhotoGalleryItemDataSource.h"

#include <App/Binding/ObservableCollection.h>
#include <App/Pages/PageDataSource.h>
#include <App/Popups/ModelessMessage.h>
#include <App/Views/Library/PhotoViewingTime.h>
#include <Foundation/PlayQueues/PlayQueueManager.h>
#include <Net/Timelines/TimelineData.h>

namespace Tavu {

struct PhotoGalleryPageState : PageDataSourceState {
    QString playbackOrigin;

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("PlaybackOrigin", playbackOrigin);
    }
};

/// The photos of a play queue, shown one at a time, and the slideshow. A server sends only a part of a long queue, its
/// window, which follows the photo that is shown.
class PhotoGalleryPageDataSource : public Tavu::PageDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    /// The photo that is shown, and its neighbours. Each keeps its object for as long as it is one of them.
    Q_PROPERTY(Tavu::ListModel* nearby READ Nearby CONSTANT)
    /// The row of the shown photo in `nearby`; -1 without photos.
    Q_PROPERTY(int selectedPlace READ SelectedPlace NOTIFY selectionChanged)
    Q_PROPERTY(Tavu::PhotoGalleryItemDataSource* selectedItem READ SelectedItem NOTIFY selectionChanged)
    Q_PROPERTY(bool canSkipNext READ CanSkipNext NOTIFY selectionChanged)
    Q_PROPERTY(bool canSkipPrevious READ CanSkipPrevious NOTIFY selectionChanged)
    Q_PROPERTY(bool isPlaying READ IsPlaying NOTIFY isPlayingChanged)
    Q_PROPERTY(bool isChoosingFile MEMBER isChoosingFile_)  // to save a photo
    /// An error of the other player that shows the photos.
    Q_PROPERTY(Tavu::ModelessMessageDataSource* failure READ Failure NOTIFY failureChanged)
    Q_PROPERTY(bool hasRelatedPhotos MEMBER hasRelatedPhotos_ NOTIFY hasRelatedPhotosChanged)
    /// Names the other player that shows the photos; empty without one.
    Q_PROPERTY(QString status READ Status NOTIFY remoteChanged)
    Q_PROPERTY(bool canStop READ CanStop NOTIFY remoteChanged)
    Q_PROPERTY(bool canRepeat READ CanRepeat NOTIFY remoteChanged)
    Q_PROPERTY(bool canSave READ CanSave NOTIFY remoteChanged)
    Q_PROPERTY(bool isRepeating READ IsRepeating NOTIFY remoteChanged)
    Q_PROPERTY(bool isRepeatingOne READ IsRepeatingOne NOTIFY remoteChanged)

public:
    using State = PhotoGalleryPageState;
    using Item = PlayQueue::Item;
    using Queue = std::shared_ptr<PlayQueue>;

    static constexpr std::chrono::seconds SlideshowInterval{5};
    /// How long a photo is shown before we ask the server about it: the user may only be passing it.
    static constexpr std::chrono::milliseconds ShortestLook{250};

    bool isAttaching = false;      ///< another player shows the photos already
    std::optional<bool> isToPlay;  ///< whether a slideshow begins once the photos are shown, here or on another player

    /// Null until a queue is loaded.
    const Queue& GetPlayQueue() const { return queue_; }
    const QString& PlaybackOrigin() const { return playbackOrigin_; }

    ListModel* Nearby() const { return nearby_.get(); }
    int SelectedPlace() const { return index_ > 0 ? 1 : index_; }
    /// Null when there are no photos.
    PhotoGalleryItemDataSource* SelectedItem() const;
    Item GetSelectedItem() const;
    bool IsVideoSelected() const;
    bool CanSkipNext() const;
    bool CanSkipPrevious() const;
    /// By how many photos the user has gone on since he opened the first one. Not exact once the queue begins again.
    int Distance() const { return distance_; }

    /// Whether the last photo of the queue is shown, and not only the last one of its window.
    Q_INVOKABLE bool IsAtEnd() const;
    /// After the last photo comes the first one.
    Q_INVOKABLE void MoveNext();
    Q_INVOKABLE void MovePrev();
    /// Shows the photo with this key, if the window of the queue has it.
    void MoveTo(const QString& key);

    // The state of the other player that shows the photos.

    struct Remote {
        QString player;
        TavuNet::PlayerControllable controllable;
        TavuNet::RepeatType repeat = TavuNet::RepeatType::None;
        bool isAccessible = false;  ///< this device reaches the photo, too

        bool operator==(const Remote&) const = default;
    };
    void SetRemote(Remote remote);
    /// Whether this device knows only the photo that the other player shows, and not those around it.
    bool IsOnlyThere() const { return queue_ && queue_->IsSynthetic(); }
    QString Status() const { return remote_ ? tr("Controlling %1").arg(remote_->player) : QString(); }
    bool CanStop() const { return Allows(TavuNet::PlayerControl::Stop); }
    bool CanRepeat() const { return Allows(TavuNet::PlayerControl::Repeat); }
    bool CanSave() const { return !remote_ || remote_->isAccessible; }
    TavuNet::RepeatType RepeatState() const { return remote_ ? remote_->repeat : TavuNet::RepeatType::None; }
    bool IsRepeating() const { return RepeatState() != TavuNet::RepeatType::None; }
    bool IsRepeatingOne() const { return RepeatState() == TavuNet::RepeatType::One; }
    /// The other player shows the photo with this address. Does nothing while the queue does not have it.
    void ShowPlayQueue(Queue queue, const QString& address);
    /// Shows whether a slideshow runs, without starting one.
    void ShowPlaying(bool isPlaying) {
        SetProperty(isPlaying_, isPlaying, &PhotoGalleryPageDataSource::isPlayingChanged);
    }
    /// An empty text removes the message.
    void SetFailure(const QString& text);
    ModelessMessageDataSource* Failure() const { return failure_.get(); }

    // The slideshow waits at a clip until that is over, which `SkipNextIfPlayingSlideshow` tells.

    bool IsPlaying() const { return isPlaying_; }
    void StartSlideshow();
    void PauseSlideshow();
    Q_INVOKABLE void ToggleSlideshow() { isPlaying_ ? PauseSlideshow() : StartSlideshow(); }
    void SkipNextIfPlayingSlideshow();
    /// Whether a menu or a dialog is open, for which the slideshow waits too.
    bool IsUserBusy() const;

    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    void OnLoadedState() override;
    void OnResumedState() override;
    void OnNavigatedTo(NavigationMode mode) override;
    void OnNavigatedFrom(NavigationMode mode) override;
    void OnSaveState() override { time_.Save(); }

    State SaveState() const { return {{}, playbackOrigin_}; }
    /// The play queue manager keeps the queue itself.
    bool RestoreState(const State& state);

signals:
    void selectionChanged();
    /// Another photo is shown.
    void photoChanged();
    /// Asks the other player to skip by so many photos, since only that player knows them.
    void skipRequested(int photos);
    void isPlayingChanged();
    void remoteChanged();
    void failureChanged();
    void hasRelatedPhotosChanged();
    /// `nearby` has other photos, or one of its pictures has become ready.
    void picturesChanged();

private:
    bool Allows(TavuNet::PlayerControl control) const { return remote_ && remote_->controllable.testFlag(control); }
    int Count() const { return queue_ ? int(queue_->GetContainer()->Children().size()) : 0; }
    std::optional<int> SelectedId() const;

    Async::Task<Queue> JoinPlayerAsync(std::shared_ptr<const TavuNet::TimelineDataContainer> timelines);
    Async::Task<Queue> FindQueueAsync(NavigationParameter parameter, std::stop_token token);
    Async::Task<Queue> CreateQueueAsync(NavigationParameter parameter, std::stop_token token);
    Async::Task<Queue> GetCurrentQueueAsync();
    Async::Task<> ResumeAsync(std::stop_token token);

    void Show(Queue queue, int index);
    void Select(int index);
    Async::Task<> LogWaitAsync(std::chrono::nanoseconds begin, std::stop_token token);
    void OnPhotoChanged();
    Async::Task<> CenterWindowAsync(std::stop_token token);
    Async::Task<> TryReplaceLostQueueAsync(std::stop_token token);
    Async::Task<Queue> TryGetWindowAsync(int playQueueItemId, std::stop_token token);
    Async::Task<> GoToFirstItemAsync(std::stop_token token);
    /// Waits until the picture that is `ahead` places after the shown one is ready.
    Async::Task<> WaitForPictureAsync(int ahead, std::stop_token token);
    bool IsNextOutOfReach() const;
    Async::Task<> RunSlideshowAsync(std::stop_token token);
    Async::Task<> SkipNextAsync(std::stop_token token);
    Async::Task<> LookForRelatedPhotosAsync(std::stop_token token);

    Queue queue_;
    int index_ = -1;  ///< of the shown photo in the window of the queue
    int distance_ = 0;
    QString playbackOrigin_;
    const std::shared_ptr<ObservableCollection<PhotoGalleryItemDataSource>> nearby_ =
        Async::Make<ObservableCollection<PhotoGalleryItemDataSource>>();

    bool isCentering_ = false;
    std::optional<int> centeredId_;  ///< the entry around which the window was asked for last
    bool isPlaying_ = false;
    bool isChoosingFile_ = false;
    bool hasRelatedPhotos_ = false;
    std::optional<Remote> remote_;
    std::shared_ptr<ModelessMessageDataSource> failure_;
    Async::Latest slideshow_{Token()};
    Async::Latest related_{Token()};
    Async::Latest wait_{Token()};
    PhotoViewingTime time_;
};

}  // namespace Tavu
