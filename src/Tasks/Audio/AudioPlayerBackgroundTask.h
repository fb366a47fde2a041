#pragma once

#include "AudioPlayerController.h"

#include <Foundation/Audio/AudioLink.h>
#include <Tasks/BackgroundTask.h>

#include <QLocalServer>
#include <QPointer>

namespace Tavu {

/// Plays music for the window, and goes on without it. Ends some minutes after the last sound when no window is
/// connected.
class AudioPlayerBackgroundTask : public QObject, public BackgroundTask {
    Q_OBJECT
public:
    explicit AudioPlayerBackgroundTask(Platform::Mpv::Options options = {}) : options_(std::move(options)) {}

    const char* Name() const override { return "AudioPlayerBackgroundTask"; }
    TavuNet::LogIdentifier LogIdentifier() const override { return TavuNet::LogIdentifier::TavuBackgroundAudioPlayer; }
    Async::Task<> RunAsync(Process* process, std::stop_token token) override;

private:
    /// A request that waits for an answer. It is answered at the latest when its last owner releases it.
    class Question {
    public:
        Question(AudioLink& from, qint64 id) : from_(&from), id_(id) {}
        Question(const Question&) = delete;
        ~Question() { Answer(AudioNews::MessageAcknowledged{}); }

        /// Only the first answer is sent.
        void Answer(const AudioNews::Any& answer);

    private:
        const QPointer<AudioLink> from_;
        qint64 id_;
    };
    using Asked = std::shared_ptr<Question>;
    /// Answers as soon as it is known whether the playlist can be loaded.
    static Async::Task<> AnswerAsync(Asked question, Async::Task<bool> loading);

    bool Listen();
    void OnConnected();

    void Do(const AudioRequest::TestConnectionToBackground&, const Asked& question);
    void Do(const AudioRequest::PlaylistPlay& playlist, const Asked& question);
    void Do(const AudioRequest::PlaylistChange& playlist, const Asked& question);
    void Do(const AudioRequest::InitialPlaylistSetup& playlist, const Asked& question);
    void Do(const AudioRequest::GetPlayQueue&, const Asked& question);
    void Do(const AudioRequest::Play&, const Asked&) { controller_->Play(); }
    void Do(const AudioRequest::Pause&, const Asked&) { controller_->Pause(); }
    void Do(const AudioRequest::Stop&, const Asked&) { controller_->Stop(); }
    void Do(const AudioRequest::SkipNext&, const Asked&);
    void Do(const AudioRequest::SkipPrevious&, const Asked&);
    void Do(const AudioRequest::SetPosition& wanted, const Asked&) { player_->SetPosition(wanted.position); }
    void Do(const AudioRequest::SetVolume& wanted, const Asked&) { player_->SetVolume(wanted.volume); }
    void Do(const AudioRequest::SetMuted& wanted, const Asked&) { player_->SetMuted(wanted.isMuted); }
    void Do(const AudioRequest::SessionTerminated&, const Asked& question);
    void Do(const AudioRequest::AppStateChanged& state, const Asked& question);
    void Do(const AudioRequest::AccountLocked& account, const Asked&) { isLocked_ = account.isLocked; }

    void OnButtonPressed(Platform::MediaControls::Button button);
    void Tell(const AudioNews::Any& news);
    void OnStatusChanged();
    void EndWhenIdle();
    Async::Task<> EndLaterAsync(std::stop_token token);

    const Platform::Mpv::Options options_;
    QLocalServer server_;
    std::vector<std::unique_ptr<AudioLink>> links_;
    std::shared_ptr<Platform::MediaControls> desktop_;
    std::shared_ptr<AudioPlayer> player_;
    std::shared_ptr<AudioPlayerController> controller_;
    const Async::Completion<> over_;
    Async::Latest idle_{Token()};
    bool isLocked_ = false;  ///< the account is locked until the user enters the PIN
};

}  // namespace Tavu
