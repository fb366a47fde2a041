#pragma once

#include "AudioPlayer.h"
#include "DesktopCard.h"
#include "Track.h"
#include "TrackFinder.h"

#include <Async/Lock.h>

namespace Tavu {

/// Knows the playlist, and has the player play it: one track after the other, with what the user wants in between.
/// Whoever asks for another track before the last one plays goes on from that one, and from the beginning of a playlist
/// that is still on its way. Main thread only.
class AudioPlayerController : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;
    using Definition = TavuAudioPlayerAgentPlaylistDefinition;
    using Playlist = TrackFinder::Playlist;
    using CurrentTrack = TavuAudioPlayerAgentPlaylist::Track;

    /// `process` and `clock` live longer.
    AudioPlayerController(Process& process, std::shared_ptr<AudioPlayer> player,
                          std::shared_ptr<Platform::MediaControls> desktop,
                          Async::Clock& clock = Async::Clock::Current());

    bool HasPlaylist() const { return playlist_ != nullptr; }
    /// As the window hears of it; none without one.
    std::optional<AudioNews::CurrentTrack> Current() const;
    /// What is known of the server's queue, for a window that cannot have it from there. Null without one.
    TavuAudioPlayerAgentPlaylist::Window ServerQueue() const { return playlist_ ? playlist_->ServerWindow() : nullptr; }

    /// From now on this is the playlist; what plays goes on. False, and the one before stays, when it cannot be loaded.
    /// A newer one cancels this.
    Async::Task<bool> ProcessNewPlaylistDefinitionAsync(Definition definition);
    /// The same, and plays its current track from its place, unless that one plays already. What played before ends at
    /// once.
    Async::Task<bool> PlayPlaylistAsync(Definition definition);

    void Play();
    void Pause();
    void Stop();
    /// Who wants the next track gets it even where the list ends, or a track repeats.
    enum class Force { No, Yes };
    Async::Task<> PlayNextTrackAsync(Force force);
    Async::Task<> PlayPreviousTrackAsync();
    /// The server has ended the session: the track goes on in a new one.
    Async::Task<> RestartTrackAsync();
    /// For the next start of this program.
    void SavePosition();

signals:
    /// A message for the window.
    void told(const Tavu::AudioNews::Any& news);

private:
    using Step = TrackFinder::Step;
    using Failure = AudioNews::Failure::Kind;

    void SetPlaylist(Playlist playlist);
    bool TryRedefine(const Definition& definition);
    Async::Task<bool> LoadAsync(Definition definition, std::stop_token token);
    Async::Task<bool> LoadAndPlayAsync(Definition definition);

    /// What is current, or is to be.
    CurrentTrack GetStart() const { return current_ ? current_ : playlist_->GetCurrentTrack(); }
    Async::Task<CurrentTrack> TryFindTrackAsync(Step step, std::stop_token token);

    void SkipTo(const TavuAudioTrack& track);
    /// For somebody who wants to hear it.
    Async::Task<> StartTrackAsync(TavuAudioTrack track, Time position);
    /// A pause goes on.
    Async::Task<> PlayTrackAsync(TavuAudioTrack track, Time position);
    Async::Task<> PlayTrackAsync(TavuAudioTrack track, Time position, std::stop_token token);
    Async::Task<> CenterWindowAsync(TavuAudioTrack track, std::stop_token token);
    Async::Task<> PrepareNextTrackAsync(std::stop_token token);
    void ForgetNextTrack();
    void Fail(Failure kind, const QString& text);

    void OnStatusChanged();
    void OnPositionChanged();
    Async::Task<> OnFailedAsync(QString message);
    Async::Task<> ExplainFailureAsync(QString message, std::stop_token token);
    void ShowOnDesktop();

    Process& process_;
    const std::shared_ptr<AudioPlayer> player_;
    const std::shared_ptr<DesktopCard> card_;
    const std::shared_ptr<ServerReachability> reachability_;
    const std::shared_ptr<TrackFinder> finder_;
    const std::shared_ptr<PartPlaybackQualityDecisionEngine> qualities_;

    Playlist playlist_;
    std::optional<Definition> wanted_;  ///< is to be played, and not here yet; nor later on, when that failed
    CurrentTrack current_;              ///< that which plays, or is to
    QUrl source_;                       ///< of the last one that was opened
    std::optional<Track> prepared_;     ///< which comes next
    bool isPreparing_ = false;
    Time savedPosition_{};
    int timesFailed_ = 0;      ///< tracks in a row
    QStringList skipped_;      ///< those of them that nobody has heard of yet
    CurrentTrack triedAgain_;  ///< had failed, and went on there
    AudioPlayerStatus::State toldState_ = AudioPlayerStatus::State::Closed;

    bool isSkipHeard_ = true;  ///< false for somebody who has paused since
    Async::Lock steps_;        ///< from one track to another, which may take a moment
    Async::Latest skips_{Token()};
    std::stop_token skipToken_ = skips_.Begin();  ///< stops when another playlist is to be played
    Async::Latest load_{Token()};
    Async::Latest play_{Token()};
    Async::Latest preparation_{Token()};
};

}  // namespace Tavu
