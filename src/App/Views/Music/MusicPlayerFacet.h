#pragma once

#include "DeletedSongs.h"
#include "MusicPlayer.h"

#include <Core/Application/ApplicationBehavior.h>
#include <Foundation/Audio/AudioPlayerBackgroundTaskCommunicator.h>
#include <Foundation/Audio/TavuAudioPlaylist.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/ThisPlayer/TimelineSenderManager.h>

namespace Tavu {

/// The music of this device, on whatever page the user is. Another process plays it: this hands it the play queue,
/// follows what it tells, reports to servers and controllers, and shows it all in `DataSource`. Main thread only.
class MusicPlayerFacet : public MusicPlayer {
    Q_OBJECT
public:
    using Communicator = AudioPlayerBackgroundTaskCommunicator;

    /// `queues` and `preferences` live longer.
    MusicPlayerFacet(std::shared_ptr<Communicator> link, ApplicationPlayQueueManager& queues, Preferences& preferences);

    /// Finds out what plays already: the music has gone on without the window.
    Async::Task<> LoadStateAsync() override;
    /// The window comes to the front, or goes.
    void OnActivated();
    void OnSuspending();
    /// Nothing of the user plays on who is here no more.
    void Shutdown();

    Async::Task<> ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter) override;

    /// As of now: the data source follows the position only while a page shows it.
    bool CanSkipPrevious() const override { return dataSource_->CanSkipPrevious(Position()); }
    bool IsPlaying() const override { return Player().IsPlaying(); }
    bool IsOpen() const override { return Player().IsOpen(); }
    void SetMuted(bool isMuted) override;

    TavuNet::TimelineData GetMediaTimelineData(TimelineDataTargets targets) const override;

    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;

private:
    using Definition = TavuAudioPlayerAgentPlaylistDefinition;
    using Start = BackgroundMediaPlayer::Start;

    BackgroundMediaPlayer& Player() const { return link_->Player(); }
    /// The song that the window shows is the one that can be heard. Another one goes on for a moment when the next
    /// queue begins, and the window may still look for the part of the queue with the next song.
    bool IsHeard() const;
    Time Position() const;
    Time Duration() const;

    // What the user wants.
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
    void SeekTo(Time position);

    // The queue, here and there.
    void OnQueueChanged();
    void TellLock();
    void ForgetDeleted();
    Async::Task<> BringQueueAsync();
    Async::Task<> RestoreQueueAsync(TavuNet::TavuContainerState state);
    Async::Task<> PlayFromAsync(Time position);
    /// `position` is where in its current track it begins.
    template <class Request>
    Async::Task<bool> WritePlaylistAsync(Time position, Start start = Start::Never);
    /// None while there is nothing to play.
    std::optional<Definition> CreateDefinition(Time position) const;
    bool Select(int playQueueItemId);
    void PlayLine(const NumberedEpisodeDataSource& line);
    Async::Task<> SkipToOtherPartAsync(std::shared_ptr<PlayQueue> queue, QString key, std::stop_token token);

    // What the other process tells.
    void Hear(const AudioNews::CurrentTrack& track);
    void Hear(const AudioNews::PlayQueue& queue);
    void Hear(const AudioNews::PingResponse& response);
    void Hear(const AudioNews::SkippedTracks& skipped) const;
    void Hear(const AudioNews::Failure& failure);
    void Hear(const AudioNews::ButtonPressed& pressed);
    // Whoever asked knows, or `BackgroundMediaPlayer` does.
    void Hear(const AudioNews::MessageAcknowledged&) const {}
    void Hear(const AudioNews::ReceivedPlaylist&) const {}
    void Hear(const AudioNews::ErrorProcessPlaylistFailed&) const {}
    void Hear(const AudioNews::CurrentStateChanged&) const {}
    Async::Task<> CheckCurrentTrackAsync(TrackIdentifier track, std::stop_token token);
    Async::Task<bool> TryShowTrackAsync(TrackIdentifier track, std::stop_token token);
    void OnStatusChanged();
    /// Whoever hears something to its end, or pauses it, is content with us.
    void OnPlayingChanged();
    void ShowProgress();
    Async::Task<> FollowProgressAsync(std::stop_token token);

    // Servers.
    void ReportState();
    void OnServerAnswered(const std::shared_ptr<TavuNet::TavuContainer>& answer, TavuNet::MediaType type);
    Async::Task<> RenewSessionAsync();
    void OnNowPlayingChanged();
    Async::Task<> DetermineTrackOffsetsAvailableAsync(PlayQueue::Item track, std::stop_token token);

    const std::shared_ptr<Communicator> link_;
    ApplicationPlayQueueManager& queues_;
    const std::shared_ptr<const void> queuesLife_ = queues_.KeepAlive();  ///< when Tavu ends, they would go before us
    Preferences& preferences_;

    std::optional<Definition> sent_;  ///< what the other process has
    std::optional<int> sentVersion_;
    const std::shared_ptr<DeletedSongs> deleted_ = Async::Make<DeletedSongs>(queues_);
    bool isQueueMissing_ = false;  ///< its server has not given it since the window came
    std::shared_ptr<TimelineSendContext> timeline_;
    AudioPlayerStatus::State state_ = AudioPlayerStatus::State::Closed;  ///< as it was told last
    std::optional<Time> stoppedAt_;         ///< by the user, until his server has heard of it
    std::optional<TrackIdentifier> heard_;  ///< as the other process told last
    std::optional<Time> renewedAt_;         ///< by the clock's `Uptime`
    enum class Trouble { None, Failure, Deletion, Termination };
    Trouble trouble_ = Trouble::None;  ///< that ended the music
    bool isFollowing_ = false;
    Async::Latest trackCheck_{Token()};
    Async::Latest progress_{Token()};
    Async::Latest offsets_{Token()};
};

/// Has the players follow the life of the application.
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
