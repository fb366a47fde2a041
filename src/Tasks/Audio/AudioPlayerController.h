#pragma once

#include "AudioPlayer.h"
#include "DesktopCard.h"
#include "Track.h"
#include "TrackFinder.h"

#include <Async/Lock.h>
#include <Foundation/MediaDecision/StreamingBufferUnderflowDetectionLogic.h>

namespace Tavu {

/// Holds the playlist and plays its tracks one after the other, as the user controls them. When the user skips again
/// before the last track has begun, the step starts from that track; while a playlist is being loaded, it starts from
/// its beginning. Main thread only.
class AudioPlayerController : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;
    using Definition = TavuAudioPlayerAgentPlaylistDefinition;
    using Playlist = TrackFinder::Playlist;
    using CurrentTrack = TavuAudioPlayerAgentPlaylist::Track;

    /// `process` and `clock` must outlive this object.
    AudioPlayerController(Process& process, std::shared_ptr<AudioPlayer> player,
                          std::shared_ptr<Platform::MediaControls> desktop,
                          Async::Clock& clock = Async::Clock::Current());

    bool HasPlaylist() const { return playlist_ != nullptr; }
    /// The current track, as it is reported to the window; none without one.
    std::optional<AudioNews::CurrentTrack> Current() const;
    /// The known part of the server's queue, for a window that cannot load it from there. Null without one.
    TavuAudioPlayerAgentPlaylist::Window ServerQueue() const { return playlist_ ? playlist_->ServerWindow() : nullptr; }

    /// Replaces the playlist, while the current track goes on. False when the new one cannot be loaded; then the old
    /// one stays. Another call cancels this one.
    Async::Task<bool> ProcessNewPlaylistDefinitionAsync(Definition definition);
    /// Also plays the current track of the new playlist from its position, unless that track plays already. Whatever
    /// else plays ends at once.
    Async::Task<bool> PlayPlaylistAsync(Definition definition);

    void Play();
    void Pause();
    void Stop();
    /// `Yes` for a user who asks for the next track: it wraps around at the end of the list, and leaves a track that
    /// repeats.
    enum class Force { No, Yes };
    Async::Task<> PlayNextTrackAsync(Force force);
    Async::Task<> PlayPreviousTrackAsync();
    /// The server has ended the session, so the track continues in a new one.
    Async::Task<> RestartTrackAsync();
    /// Stores the position for the next start of this program.
    void SavePosition();

signals:
    /// A message for the window.
    void newsReady(const Tavu::AudioNews::Any& news);

private:
    using Step = TrackFinder::Step;
    using Failure = AudioNews::Failure::Kind;

    /// The tracks that have failed since music was last heard, and what is played instead. Belongs to one playlist.
    struct Failures {
        int inARow = 0;
        QStringList skipped;           ///< titles that were not reported to the window yet
        CurrentTrack triedAgain = {};  ///< was opened again at its position, which is tried only once
        CurrentTrack wentBackTo = {};  ///< the track that the user has skipped back to, until it plays
        CurrentTrack cameFrom = {};    ///< the track that played before that
    };

    void SetPlaylist(Playlist playlist);
    bool TryRedefine(const Definition& definition);
    Async::Task<bool> LoadAsync(Definition definition, std::stop_token token);
    Async::Task<bool> LoadAndPlayAsync(Definition definition);

    /// The current track or, before there is one, the track with which the playlist begins.
    CurrentTrack GetStart() const { return current_ ? current_ : playlist_->GetCurrentTrack(); }
    Async::Task<CurrentTrack> TryFindTrackAsync(Step step, std::stop_token token);
    Async::Task<CurrentTrack> TryFindReplacementAsync(std::stop_token token);

    void SkipTo(const TavuAudioTrack& track);
    /// Plays a track that the user asks for, so it ends a pause.
    Async::Task<> StartTrackAsync(TavuAudioTrack track, Time position);
    /// Opens a track without ending a pause.
    Async::Task<> PlayTrackAsync(TavuAudioTrack track, Time position);
    Async::Task<> PlayTrackAsync(TavuAudioTrack track, Time position, std::stop_token token);
    /// The track, or its copy on this device when the server does not answer soon. Without a copy, waits for the server
    /// as long as `patience_` allows; none when it stays away.
    Async::Task<CurrentTrack> FindPlayableAsync(TavuAudioTrack track, std::stop_token token);
    /// The same while there is no music: tells the user of a long wait.
    Async::Task<CurrentTrack> WaitForPlayableAsync(TavuAudioTrack track, std::stop_token token);
    Async::Task<> TellOfLongWaitAsync(std::stop_token wait);
    Async::Task<> WatchForStallsAsync(Time position, std::stop_token token);
    void OnStalled(std::stop_token token);
    Async::Task<> FindOtherSourceAsync(std::stop_token token);
    Async::Task<> CenterWindowAsync(TavuAudioTrack track, std::stop_token token);
    Async::Task<> PrepareNextTrackAsync(std::stop_token token);
    void ForgetNextTrack();
    void Fail(Failure kind, const QString& text);

    void OnStatusChanged();
    void OnPositionChanged();
    void OnNothingFound();
    Async::Task<> OnFailedAsync(PlayerError error);
    Async::Task<bool> MayOthersPlayAsync(PlayerError error, std::stop_token token);
    Async::Task<> ExplainFailureAsync(PlayerError error, std::stop_token token);
    /// The playlist's server; null when it is unknown.
    std::shared_ptr<TavuNet::TavuServer> Server() const;
    /// Its name; empty when it is unknown.
    QString ServerName() const;
    void ShowOnDesktop();

    Process& process_;
    const std::shared_ptr<AudioPlayer> player_;
    const std::shared_ptr<DesktopCard> card_;
    const std::shared_ptr<ServerReachability> reachability_;
    const std::shared_ptr<TrackFinder> finder_;
    const std::shared_ptr<PartPlaybackQualityDecisionEngine> qualities_;

    Playlist playlist_;
    /// The playlist asked for last; kept when loading it fails, so that Play tries again.
    std::optional<Definition> requested_;
    CurrentTrack current_;           ///< the track that plays, or is about to play
    QUrl source_;                    ///< the address that was opened last
    std::optional<Track> prepared_;  ///< the next track, ready to be played
    bool isPreparing_ = false;
    Time savedPosition_{};
    Failures failures_;
    /// `Minutes` since music was heard, until the user asks for another playlist, or starts a song from silence.
    ServerReachability::Patience patience_ = ServerReachability::Patience::Seconds;
    AudioPlayerStatus::State toldState_ = AudioPlayerStatus::State::Closed;

    bool playsAfterSkip_ = true;  ///< whether skipping to a track plays it; false when the user has paused since
    Async::Lock steps_;           ///< held while one track replaces another, which may take a moment
    Async::Latest skips_{Token()};
    std::stop_token skipToken_ = skips_.Begin();  ///< stops when another playlist is requested
    Async::Latest load_{Token()};
    Async::Latest play_{Token()};
    Async::Latest preparation_{Token()};
    std::shared_ptr<StreamingBufferUnderflowDetectionLogic> stalls_;  ///< of the track that was opened last
    std::optional<Async::Task<>> rescue_;                             ///< the answer to the last stall
};

}  // namespace Tavu
