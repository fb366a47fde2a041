#pragma once

#include "TavuAudioPlaylist.h"

#include <Net/Model/SavedItems.h>
#include <Platform/Desktop/MediaControls.h>

#include <variant>

/// The messages between the window and the music player process. Their names appear in the log. Whoever changes a
/// message or their order has to raise `AudioLink::Version`.
namespace Tavu {

struct AudioMessageWithoutContent {
    void Members(TavuNet::Saved&) {}
};

/// Requests from the window to the player process.
namespace AudioRequest {

/// Asks whether the process answers and has a playlist. Answered by `PingResponse`.
struct TestConnectionToBackground : AudioMessageWithoutContent {};

// The next three are answered by `ReceivedPlaylist` or `ErrorProcessPlaylistFailed`.

struct PlaylistPlay : TavuAudioPlayerAgentPlaylistDefinition {};
struct PlaylistChange : TavuAudioPlayerAgentPlaylistDefinition {};
/// Sets the playlist of a process that has none.
struct InitialPlaylistSetup : TavuAudioPlayerAgentPlaylistDefinition {};

/// For a window that cannot load the queue from its server. Answered by `PlayQueue`, if the process has it.
struct GetPlayQueue : AudioMessageWithoutContent {};

struct Play : AudioMessageWithoutContent {};
struct Pause : AudioMessageWithoutContent {};
/// The next `Play` begins the track from its start.
struct Stop : AudioMessageWithoutContent {};
struct SkipNext : AudioMessageWithoutContent {};
struct SkipPrevious : AudioMessageWithoutContent {};
struct SetPosition {
    std::chrono::milliseconds position{};
    void Members(TavuNet::Saved& saved) { saved("Position", position); }
};
struct SetVolume {
    double volume = 0;  ///< from 0 to 1
    void Members(TavuNet::Saved& saved) { saved("Volume", volume); }
};
struct SetMuted {
    bool isMuted = false;
    void Members(TavuNet::Saved& saved) { saved("IsMuted", isMuted); }
};

/// The server has ended the session of the track, so the track is loaded again.
struct SessionTerminated : AudioMessageWithoutContent {};
/// The window was activated or suspended. An active window is told the current track.
struct AppStateChanged {
    bool isActive = false;
    void Members(TavuNet::Saved& saved) { saved("IsActive", isActive); }
};
/// The account was locked or unlocked. While it is locked, media keys cannot start music.
struct AccountLocked {
    bool isLocked = false;
    void Members(TavuNet::Saved& saved) { saved("IsLocked", isLocked); }
};

using Any = std::variant<TestConnectionToBackground, PlaylistPlay, PlaylistChange, InitialPlaylistSetup, GetPlayQueue,
                         Play, Pause, Stop, SkipNext, SkipPrevious, SetPosition, SetVolume, SetMuted, SessionTerminated,
                         AppStateChanged, AccountLocked>;

}  // namespace AudioRequest

/// Answers and notifications from the player process.
namespace AudioNews {

/// Answers a request that has no other answer.
struct MessageAcknowledged : AudioMessageWithoutContent {};
struct PingResponse {
    bool hasPlaylist = false;
    void Members(TavuNet::Saved& saved) { saved("HasPlaylist", hasPlaylist); }
};
struct ReceivedPlaylist : AudioMessageWithoutContent {};
struct ErrorProcessPlaylistFailed : AudioMessageWithoutContent {};
struct PlayQueue : TavuNet::TavuContainerState {};

struct CurrentTrack : TrackIdentifier {};
/// These tracks could not be played, so a later one plays.
struct SkippedTracks {
    QStringList titles;
    void Members(TavuNet::Saved& saved) { saved("Titles", titles); }
};

/// The server of the current track is away. The music goes on by itself if it is back within some minutes.
struct ServerLost {
    QString text;  ///< an explanation to show to the user
    void Members(TavuNet::Saved& saved) { saved("Text", text); }
};

/// The state of the player. Also sent when the position has jumped.
struct CurrentStateChanged {
    enum class State { Closed, Opening, Buffering, Playing, Paused, Stopped };

    State state = State::Closed;
    std::chrono::milliseconds position{};  ///< at the time of sending
    std::chrono::milliseconds duration{};  ///< zero while unknown
    bool isMuted = false;

    /// True also while the next track is loading.
    bool IsPlaying() const { return state == State::Opening || state == State::Buffering || state == State::Playing; }
    bool IsOpen() const { return IsPlaying() || state == State::Paused; }
    void Members(TavuNet::Saved& saved) {
        saved("Duration", duration);
        saved("IsMuted", isMuted);
        saved("Position", position);
        saved("State", state);
    }
};

/// Playback has stopped because of an error, or could not begin.
struct Failure {
    enum class Kind {
        MediaFailed,
        ErrorCheckNetworkConnectionFailed,
        ErrorCreateTrackFailed,
        ErrorFailedGettingPlayQueue,
        ErrorTrackMissingFromPlaylist
    };

    Kind kind = Kind::MediaFailed;
    QString text;  ///< an explanation to show to the user
    void Members(TavuNet::Saved& saved) {
        saved("Kind", kind);
        saved("Text", text);
    }
};

/// The user pressed a button of the desktop's media widget, or a media key. The window handles it like its own button.
struct ButtonPressed {
    Platform::MediaControls::Button button{};
    void Members(TavuNet::Saved& saved) { saved("Button", button); }
};

using Any = std::variant<MessageAcknowledged, PingResponse, ReceivedPlaylist, ErrorProcessPlaylistFailed, PlayQueue,
                         CurrentTrack, SkippedTracks, ServerLost, CurrentStateChanged, Failure, ButtonPressed>;

}  // namespace AudioNews

using AudioPlayerStatus = AudioNews::CurrentStateChanged;

/// "PlaylistPlay"
std::string_view NameOf(const AudioRequest::Any& request);
/// "(PlaylistPlay = <…>, MessageId = 1A)"
QString ToTraceString(const AudioRequest::Any& request, qint64 id);
QString ToTraceString(const AudioNews::Any& news, qint64 id);

}  // namespace Tavu
