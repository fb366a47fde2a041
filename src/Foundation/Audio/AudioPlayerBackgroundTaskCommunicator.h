#pragma once

#include "BackgroundMediaPlayer.h"

#include <Async/Scope.h>
#include <Platform/Process/ProcessWide.h>

#include <map>

namespace Tavu {

/// Asks the process that plays music, and knows what became of each question: they have numbers, and the process
/// answers every number once. Main thread only.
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

    /// Whether the process has heard it. Logs what goes wrong.
    Async::Task<bool> TrySendMessageAsync(AudioRequest::Any request, Start start = Start::Never);
    /// Whether it is there, and answers.
    Async::Task<bool> EnsureBackgroundMediaPlayerIsSetupAsync(Start start = Start::Never);
    /// What it said last.
    bool IsPlaylistWrittenToBackgroundTask() const { return isPlaylistWritten_; }

    /// Says good-bye. The music goes on.
    void OnSuspending();

signals:
    /// An answer, or news.
    void messageReceived(const Tavu::AudioNews::Any& news);

private:
    void OnMessageReceived(const AudioNews::Any& news, qint64 id);
    void OnDisconnected();

    const std::shared_ptr<BackgroundMediaPlayer> player_;
    Async::Clock& clock_;
    std::map<qint64, Async::Completion<bool>> pending_;  ///< by their numbers
    qint64 currentMessageId_ = 0;
    bool isPlaylistWritten_ = false;
};

}  // namespace Tavu
