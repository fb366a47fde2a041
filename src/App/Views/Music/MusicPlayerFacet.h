#pragma once

#include "DeletedSongs.h"
#include "MusicPlayer.h"
#include "MusicSession.h"

#include <Core/Application/ApplicationBehavior.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/Playback/HeardVolume.h>

namespace Tavu {

/// The music of this device, whatever page is open. Another process plays it, the player process: this class sends it
/// the play queue and the user's orders, follows its messages, and keeps `DataSource` up to date. Main thread only.
class MusicPlayerFacet : public MusicPlayer {
    Q_OBJECT
public:
    using Communicator = AudioPlayerBackgroundTaskCommunicator;

    /// `queues` and `preferences` live longer.
    MusicPlayerFacet(std::shared_ptr<Communicator> link, ApplicationPlayQueueManager& queues, Preferences& preferences);

    /// Finds out what plays already: the music goes on while the window is closed.
    Async::Task<> LoadStateAsync() override;
    /// The window got the focus, or Tavu is about to end or sleep.
    void OnActivated();
    void OnSuspending();
    /// Ends the player process, so that it plays nothing more of a user who has signed out.
    void Shutdown();

    Async::Task<> ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter) override;

    /// Asks for the position at this moment: the data source follows it only while a page shows it.
    bool CanSkipPrevious() const override { return dataSource_->CanSkipPrevious(Position()); }
    bool IsPlaying() const override { return Player().IsPlaying(); }
    bool IsOpen() const override { return Player().IsOpen(); }
    void SetMuted(bool isMuted) override;

    TavuNet::TimelineData GetMediaTimelineData(TimelineDataTargets targets) const override {
        return session_->GetTimeline(targets);
    }

    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;

private:
    using Definition = TavuAudioPlayerAgentPlaylistDefinition;
    using Start = BackgroundMediaPlayer::Start;
    using Trouble = MusicSession::Trouble;

    BackgroundMediaPlayer& Player() const { return link_->Player(); }
    Time Position() const { return session_->Position(); }

    // The user's orders.
    void CarryOut(const PlayerOrder::Any& order) override {
        std::visit([this](const auto& each) { Do(each); }, order);
    }
    void Do(const PlayerOrder::Play&);
    void Do(const PlayerOrder::Pause&) { Player().Pause(); }
    void Do(const PlayerOrder::Stop&);
    void Do(const PlayerOrder::SkipNext&);
    void Do(const PlayerOrder::SkipPrevious&);
    void Do(const PlayerOrder::SkipTo& order);
    void Do(const PlayerOrder::StepForward&);
    void Do(const PlayerOrder::StepBack&);
    void Do(const PlayerOrder::SeekTo& order) { SeekTo(order.position); }
    void Do(const PlayerOrder::SetVolume& order);
    void Do(const PlayerOrder::SetShuffle& order);
    void Do(const PlayerOrder::SetRepeat& order);
    template <class NotForMusic>
    void Do(const NotForMusic&) {}
    void Skip(auto move, AudioRequest::Any request);
    void SeekTo(Time position);

    // The play queue, in the window and in the player process.
    void OnQueueChanged();
    void SendLockState();
    void ForgetDeleted();
    Async::Task<> ReloadQueueAsync();
    Async::Task<> RestoreQueueAsync(TavuNet::TavuContainerState state);
    Async::Task<> PlayFromAsync(Time position);
    /// Sends the play queue to the player process, to begin at `position` in its current track.
    template <class Request>
    Async::Task<bool> WritePlaylistAsync(Time position, Start start = Start::Never);
    /// None while there is nothing to play.
    std::optional<Definition> CreateDefinition(Time position) const;
    bool Select(int playQueueItemId);
    void PlayLine(const NumberedEpisodeDataSource& line);
    Async::Task<> SkipToOtherPartAsync(std::shared_ptr<PlayQueue> queue, QString key, std::stop_token token);

    // Messages from the player process.
    void Handle(const AudioNews::CurrentTrack& track);
    void Handle(const AudioNews::PlayQueue& queue);
    void Handle(const AudioNews::PingResponse& response);
    void Handle(const AudioNews::SkippedTracks& skipped) const;
    void Handle(const AudioNews::ServerLost& lost) const;
    void Handle(const AudioNews::Failure& failure);
    void Handle(const AudioNews::ButtonPressed& pressed);
    // These are handled by `BackgroundMediaPlayer`, or by the code that awaits the answer.
    void Handle(const AudioNews::MessageAcknowledged&) const {}
    void Handle(const AudioNews::ReceivedPlaylist&) const {}
    void Handle(const AudioNews::ErrorProcessPlaylistFailed&) const {}
    void Handle(const AudioNews::CurrentStateChanged&) const {}
    Async::Task<> CheckCurrentTrackAsync(TrackIdentifier track, std::stop_token token);
    Async::Task<bool> TryShowTrackAsync(TrackIdentifier track, std::stop_token token);
    void OnStatusChanged();
    /// Also counts each pause or end without a failure as a success: after some of them the user is asked to rate Tavu.
    void OnPlayingChanged();
    void ShowProgress();
    void ShowVolume();
    Async::Task<> FollowProgressAsync(std::stop_token token);

    void OnNowPlayingChanged();
    Async::Task<> DetermineTrackOffsetsAvailableAsync(PlayQueue::Item track, std::stop_token token);

    const std::shared_ptr<Communicator> link_;
    ApplicationPlayQueueManager& queues_;
    const std::shared_ptr<const void> queuesLife_ = queues_.KeepAlive();  ///< at Tavu's end they would be deleted first
    Preferences& preferences_;
    HeardVolume heard_;
    const std::shared_ptr<MusicSession> session_ = Async::Make<MusicSession>(link_, dataSource_);

    std::optional<Definition> sent_;  ///< the playlist that the player process has
    std::optional<int> sentVersion_;
    const std::shared_ptr<DeletedSongs> deleted_ = Async::Make<DeletedSongs>(queues_);
    bool isQueueMissing_ = false;  ///< the server has not sent the queue since the window opened
    Async::Latest trackCheck_{Token()};
    Async::Latest progress_{Token()};
    Async::Latest offsets_{Token()};
};

/// Tells both music players when the application starts, sleeps or changes its user.
class MusicPlayerApplicationBehavior : public ApplicationBehavior {
public:
    MusicPlayerApplicationBehavior(std::shared_ptr<MusicPlayerFacet> player, std::shared_ptr<MusicPlayer> remote)
        : player_(std::move(player)), remote_(std::move(remote)) {}

    void OnInitializingProcess() override;
    void OnActivated(bool isActive) override;
    void OnSuspending() override { player_->OnSuspending(); }
    void OnResuming() override;
    void OnCurrentUserChanged() override;

private:
    const std::shared_ptr<MusicPlayerFacet> player_;
    const std::shared_ptr<MusicPlayer> remote_;
    std::optional<qint64> user_;  ///< whose music may play; none before the process is initialized
};

}  // namespace Tavu
