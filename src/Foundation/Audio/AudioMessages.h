#pragma once

#include "TavuAudioPlaylist.h"

#include <Net/Model/SavedItems.h>
#include <Platform/Desktop/MediaControls.h>

#include <variant>

/// What the window and the process that plays music tell each other, under the names that the log has. Whoever changes
/// a message, or the order of them, raises `AudioLink::Version`.
namespace Tavu {

struct AudioMessageWithoutContent {
    void Members(TavuNet::Saved&) {}
};

/// What the window wants of the process.
namespace AudioRequest {

/// Whether it is there, and what it has. The answer is `PingResponse`.
struct TestConnectionToBackground : AudioMessageWithoutContent {};

// The answer to the three is `ReceivedPlaylist` or `ErrorProcessPlaylistFailed`.

struct PlaylistPlay : TavuAudioPlayerAgentPlaylistDefinition {};
struct PlaylistChange : TavuAudioPlayerAgentPlaylistDefinition {};
/// For a process that has none.
struct InitialPlaylistSetup : TavuAudioPlayerAgentPlaylistDefinition {};

/// For a window that cannot have it from its server. The answer is `PlayQueue`, if the process knows it.
struct GetPlayQueue : AudioMessageWithoutContent {};

struct Play : AudioMessageWithoutContent {};
struct Pause : AudioMessageWithoutContent {};
/// Whoever plays again hears the track from its beginning.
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

/// The server wants a new session.
struct SessionTerminated : AudioMessageWithoutContent {};
/// The window comes to the front, or goes. It is told what plays.
struct AppStateChanged {
    bool isActive = false;
    void Members(TavuNet::Saved& saved) { saved("IsActive", isActive); }
};
/// Somebody is asked who he is.
struct AccountLocked {
    bool isLocked = false;
    void Members(TavuNet::Saved& saved) { saved("IsLocked", isLocked); }
};

using Any = std::variant<TestConnectionToBackground, PlaylistPlay, PlaylistChange, InitialPlaylistSetup, GetPlayQueue,
                         Play, Pause, Stop, SkipNext, SkipPrevious, SetPosition, SetVolume, SetMuted, SessionTerminated,
                         AppStateChanged, AccountLocked>;

}  // namespace AudioRequest

/// What the process tells, as an answer or by itself.
namespace AudioNews {

/// The answer to what needs no other.
struct MessageAcknowledged : AudioMessageWithoutContent {};
struct PingResponse {
    bool hasPlaylist = false;
    void Members(TavuNet::Saved& saved) { saved("HasPlaylist", hasPlaylist); }
};
struct ReceivedPlaylist : AudioMessageWithoutContent {};
struct ErrorProcessPlaylistFailed : AudioMessageWithoutContent {};
struct PlayQueue : TavuNet::TavuContainerState {};

struct CurrentTrack : TrackIdentifier {};
/// Another one plays, since these could not.
struct SkippedTracks {
    QStringList titles;
    void Members(TavuNet::Saved& saved) { saved("Titles", titles); }
};

/// What the player does just now. It is also told when the position has jumped.
struct CurrentStateChanged {
    enum class State { Closed, Opening, Buffering, Playing, Paused, Stopped };

    State state = State::Closed;
    std::chrono::milliseconds position{};  ///< when this was sent
    std::chrono::milliseconds duration{};  ///< zero as long as nobody knows
    bool isMuted = false;

    /// On its way to the next sound, or there.
    bool IsPlaying() const { return state == State::Opening || state == State::Buffering || state == State::Playing; }
    bool IsOpen() const { return IsPlaying() || state == State::Paused; }
    void Members(TavuNet::Saved& saved) {
        saved("Duration", duration);
        saved("IsMuted", isMuted);
        saved("Position", position);
        saved("State", state);
    }
};

/// The music has ended, or could not begin.
struct Failure {
    enum class Kind {
        MediaFailed,
        ErrorCheckNetworkConnectionFailed,
        ErrorCreateTrackFailed,
        ErrorFailedGettingPlayQueue,
        ErrorTrackMissingFromPlaylist
    };

    Kind kind = Kind::MediaFailed;
    QString text;  ///< for people
    void Members(TavuNet::Saved& saved) {
        saved("Kind", kind);
        saved("Text", text);
    }
};

/// In the desktop's media widget, or on the keyboard. It means what the same button of the window does.
struct ButtonPressed {
    Platform::MediaControls::Button button{};
    void Members(TavuNet::Saved& saved) { saved("Button", button); }
};

using Any = std::variant<MessageAcknowledged, PingResponse, ReceivedPlaylist, ErrorProcessPlaylistFailed, PlayQueue,
                         CurrentTrack, SkippedTracks, CurrentStateChanged, Failure, ButtonPressed>;

}  // namespace AudioNews

using AudioPlayerStatus = AudioNews::CurrentStateChanged;

/// "PlaylistPlay"
std::string_view NameOf(const AudioRequest::Any& request);
/// "(PlaylistPlay = <…>, MessageId = 1A)"
QString ToTraceString(const AudioRequest::Any& request, qint64 id);
QString ToTraceString(const AudioNews::Any& news, qint64 id);

}  // namespace Tavu
