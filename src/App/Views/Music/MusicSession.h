#pragma once

#include "MusicPlayerPageDataSource.h"

#include <Foundation/Audio/AudioPlayerBackgroundTaskCommunicator.h>
#include <Foundation/Audio/TavuAudioPlaylist.h>
#include <Foundation/ThisPlayer/TimelineSenderManager.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

/// The name under which all code that plays music writes to the log.
inline constexpr TavuNet::Log musicLog{"MusicPlayerFacet"};

/// The music of this device as servers and controllers are told of it: which song, where in it, and why it ended. Obeys
/// a server that ends its session. Main thread only.
class MusicSession : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;
    using Communicator = AudioPlayerBackgroundTaskCommunicator;
    /// Why the music ended, unless the user or the queue ended it.
    enum class Trouble { None, Failure, Deletion, Termination };

    MusicSession(std::shared_ptr<Communicator> link, std::shared_ptr<const MusicPlayerPageDataSource> data);

    /// Whether the song that the window shows is the one that can be heard. It is not while the former song plays on
    /// for a moment after a change of the queue, or while the window loads the part of the queue with the next song.
    bool IsHeard() const { return Player().IsOpen() && IsLastHeard(); }
    /// The position in the song that the window shows.
    Time Position() const;
    Time Duration() const;
    /// `None` again when music plays.
    Trouble LastTrouble() const { return trouble_; }
    TavuNet::TimelineData GetTimeline(TimelineDataTargets targets) const;

    // What happens to the music.

    void OnTrackChanged(const TrackIdentifier& track) { heard_ = track; }
    void OnStatusChanged();
    void OnFailed(Trouble trouble) { trouble_ = trouble; }
    /// The user stops the music at `position`.
    void OnStopping(Time position) { stoppedAt_ = position; }
    /// The music ends because its queue does. To be called while the window still shows the song.
    void OnQueueEnding();
    /// A queue of another server follows, so this one is told where its music ended. To be called while the window
    /// still shows the song.
    void OnServerChanging();
    /// The music goes on without the window, so no server is told that it ended.
    void OnSuspending();
    /// Tells servers and controllers the present state. `OnStatusChanged` does so by itself; this is for a song that
    /// played before the window knew the queue.
    void Report();

signals:
    /// The server wants the music to end.
    void terminated();

private:
    BackgroundMediaPlayer& Player() const { return link_->Player(); }
    bool IsLastHeard() const;
    void OnServerAnswered(const std::shared_ptr<TavuNet::TavuContainer>& answer, TavuNet::MediaType type);
    Async::Task<> RenewAsync();

    const std::shared_ptr<Communicator> link_;
    const std::shared_ptr<const MusicPlayerPageDataSource> data_;

    std::shared_ptr<TimelineSendContext> timeline_;
    AudioPlayerStatus::State state_ = AudioPlayerStatus::State::Closed;  ///< as reported last
    std::optional<TrackIdentifier> heard_;  ///< the track that the player process plays, or has played last
    std::optional<Time> stoppedAt_;         ///< where the user stopped, until the server was told
    /// Tells the server that the song has ended, when the window no longer shows it by then.
    std::optional<TavuNet::TimelineData> farewell_;
    std::optional<Time> renewedAt_;  ///< when a server session was renewed last, in the clock's `Uptime`
    Trouble trouble_ = Trouble::None;
};

}  // namespace Tavu
