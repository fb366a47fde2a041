#pragma once

#include "AudioPlayerController.h"

#include <Foundation/Audio/AudioLink.h>
#include <Tasks/BackgroundTask.h>

#include <QLocalServer>
#include <QPointer>

namespace Tavu {

/// Plays music for the window, and goes on without it. Ends some minutes after the last sound when nobody is there.
class AudioPlayerBackgroundTask : public QObject, public BackgroundTask {
    Q_OBJECT
public:
    explicit AudioPlayerBackgroundTask(Platform::Mpv::Options options = {}) : options_(std::move(options)) {}

    const char* Name() const override { return "AudioPlayerBackgroundTask"; }
    TavuNet::LogIdentifier LogIdentifier() const override { return TavuNet::LogIdentifier::TavuBackgroundAudioPlayer; }
    Async::Task<> RunAsync(Process* process, std::stop_token token) override;

private:
    /// A message that waits for an answer. It gets one, at the latest when everything with it is done.
    class Question {
    public:
        Question(AudioLink& from, std::optional<QString> id) : from_(&from), id_(std::move(id)) {}
        Question(const Question&) = delete;
        ~Question() { Answer("MessageAcknowledged", {}); }

        /// The first one counts.
        void Answer(const QString& key, const std::optional<QString>& value);

    private:
        const QPointer<AudioLink> from_;
        std::optional<QString> id_;
    };

    bool Listen();
    void OnConnected();
    void OnCommand(const AudioPlayerCommand& command);
    Async::Task<> OnMessageAsync(ValueSet message, std::shared_ptr<Question> question);
    void OnButtonPressed(Platform::MediaControls::Button button);
    void Tell(const QString& key, const QString& value);
    void OnStatusChanged();
    void EndWhenIdle();
    Async::Task<> EndLaterAsync(std::stop_token token);

    const Platform::Mpv::Options options_;
    QLocalServer server_;
    std::vector<std::unique_ptr<AudioLink>> links_;
    std::optional<Platform::MediaControls> desktop_;
    std::shared_ptr<AudioPlayer> player_;
    std::shared_ptr<AudioPlayerController> controller_;
    const Async::Completion<> over_;
    Async::Latest idle_{Token()};
    bool isLocked_ = false;  ///< somebody is asked who he is
};

}  // namespace Tavu
