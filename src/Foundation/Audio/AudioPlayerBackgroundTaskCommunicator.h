#pragma once

#include "BackgroundMediaPlayer.h"

#include <Async/Scope.h>
#include <Platform/Process/ProcessWide.h>

#include <map>

namespace Tavu {

/// The window's end of the talk with the process that plays music. Each message has a number while there is a
/// connection, and that process answers every number once:
///
/// - TestConnectionToBackground: PingResponse, "True" when the process has a playlist
/// - PlaylistPlay, PlaylistChange, InitialPlaylistSetup, with a playlist definition: ReceivedPlaylist, "True", or
///   ErrorProcessPlaylistFailed
/// - GetPlayQueue: PlayQueue, a `TavuContainerState` of what the process knows of the server's queue, or nothing
/// - SkipNext, SkipPrevious: MessageAcknowledged
/// - SessionTerminated, when the server wants a new session: CurrentTrack
/// - AppStateChanged, "True" or "False": CurrentTrack when there is one, else MessageAcknowledged
/// - AccountLocked, "True" or "False", while somebody is asked who he is: MessageAcknowledged
///
/// What the process tells by itself has no number: CurrentTrack (a `TrackIdentifier`), CurrentStateChanged, MediaFailed
/// and others that begin with "Error", which have a text for people. Main thread only.
class AudioPlayerBackgroundTaskCommunicator : public QObject,
                                              public Async::Object,
                                              public Platform::ProcessWide<AudioPlayerBackgroundTaskCommunicator> {
    Q_OBJECT
public:
    using Start = BackgroundMediaPlayer::Start;
    using Text = std::optional<QString>;

    explicit AudioPlayerBackgroundTaskCommunicator(
        std::shared_ptr<BackgroundMediaPlayer> player = Async::Make<BackgroundMediaPlayer>(),
        Async::Clock& clock = Async::Clock::Current());

    BackgroundMediaPlayer& Player() const { return *player_; }

    /// Whether the process has heard it. Logs what goes wrong.
    Async::Task<bool> TrySendMessageAsync(QString key, Text value, Start start = Start::Never);
    /// Whether it is there, and answers.
    Async::Task<bool> EnsureBackgroundMediaPlayerIsSetupAsync(Start start = Start::Never);
    /// What it said last.
    bool IsPlaylistWrittenToBackgroundTask() const { return isPlaylistWritten_; }

    /// Says good-bye. The music goes on.
    void OnSuspending();

signals:
    /// An answer or news, but for those that only say that a message has come.
    void messageReceived(const QString& key, const std::optional<QString>& value);

private:
    void OnMessageReceived(const ValueSet& message);
    void OnDisconnected();

    const std::shared_ptr<BackgroundMediaPlayer> player_;
    Async::Clock& clock_;
    std::map<qint64, Async::Completion<bool>> pending_;  ///< by their numbers
    qint64 currentMessageId_ = 0;
    bool isPlaylistWritten_ = false;
};

}  // namespace Tavu
