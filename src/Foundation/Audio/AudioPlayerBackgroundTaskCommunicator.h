#pragma once

#include "BackgroundMediaPlayer.h"

#include <Async/Scope.h>
#include <Platform/Process/ProcessWide.h>

#include <map>

namespace Tavu {

/// Sends requests to the music player process, and matches them with its answers: each request has a number, which the
/// process answers exactly once. Main thread only.
class AudioPlayerBackgroundTaskCommunicator : public QObject,
                                              public Async::Object,
                                              public Platform::ProcessWide<AudioPlayerBackgroundTaskCommunicator> {
    Q_OBJECT
public:
    using Start = BackgroundMediaPlayer::Start;

    explicit AudioPlayerBackgroundTaskCommunicator(
        std::shared_ptr<BackgroundMediaPlayer> player = Async::Make<BackgroundMediaPlayer>(),
        Async::Clock& clock = Async::Clock::Current());

    BackgroundMediaPlayer& Player() const { return *player_; }

    /// True when the process has answered. Failures are logged.
    Async::Task<bool> TrySendMessageAsync(AudioRequest::Any request, Start start = Start::Never);
    /// True when the process runs and answers.
    Async::Task<bool> EnsureBackgroundMediaPlayerIsSetupAsync(Start start = Start::Never);
    /// According to the last answer from the process.
    bool IsPlaylistWrittenToBackgroundTask() const { return isPlaylistWritten_; }

    /// Disconnects from the process. The music goes on.
    void OnSuspending();

signals:
    /// Emitted for answers and notifications.
    void messageReceived(const Tavu::AudioNews::Any& news);

private:
    void OnMessageReceived(const AudioNews::Any& news, qint64 id);
    void OnDisconnected();

    const std::shared_ptr<BackgroundMediaPlayer> player_;
    Async::Clock& clock_;
    std::map<qint64, Async::Completion<bool>> pending_;  ///< by request number
    qint64 currentMessageId_ = 0;
    bool isPlaylistWritten_ = false;
};

}  // namespace Tavu
