#pragma once

#include "AudioLink.h"

#include <Async/Clock.h>
#include <Async/Lock.h>

namespace Tavu {

/// The player of music, which is a process of its own and goes on when the window has gone. What it told last is at
/// hand here; nothing waits for it. Main thread only.
class BackgroundMediaPlayer : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;
    /// Only music starts the process; all else talks to one that runs.
    enum class Start { Never, IfNeeded };

    /// "tavu-audio", beside this program or where programs are installed.
    static QString FindProgram();

    explicit BackgroundMediaPlayer(QString program = FindProgram(), Async::Clock& clock = Async::Clock::Current())
        : program_(std::move(program)), clock_(clock) {}

    /// Whether there is a connection now.
    Async::Task<bool> ConnectAsync(Start start);
    bool IsConnected() const { return link_ && link_->IsOpen(); }
    void Disconnect();

    /// `Closed` without a connection.
    AudioPlayerStatus::State State() const { return status_.state; }
    bool IsPlaying() const { return status_.IsPlaying(); }
    bool IsOpen() const { return status_.IsOpen(); }
    /// Goes on while it plays.
    Time Position() const;
    Time Duration() const { return status_.duration; }
    bool IsMuted() const { return status_.isMuted; }

    // Lost without a connection.

    void Play() { Send(AudioRequest::Play{}); }
    void Pause() { Send(AudioRequest::Pause{}); }
    void Stop() { Send(AudioRequest::Stop{}); }
    void SetPosition(Time position);
    void SetVolume(double volume) { Send(AudioRequest::SetVolume{volume}); }
    /// A process that is started later hears of it, too.
    void SetMuted(bool isMuted);

    /// The process ends, with all that it knows: for another user, and for music that must not go on. It is also told
    /// when there has been no connection yet.
    void Shutdown();

    /// `id` is that of a question; 0 for what needs no answer. False when nobody is there to get it.
    bool Send(const AudioRequest::Any& request, qint64 id = 0);

signals:
    /// The answer to the question `id`, or news, which have 0.
    void told(const Tavu::AudioNews::Any& news, qint64 id);
    void statusChanged();
    /// The process has ended, or does not want to talk.
    void disconnected();

private:
    bool TryConnect();
    bool StartProgram() const;
    void OnTold(const AudioNews::Any& news, qint64 id);
    void SetStatus(const AudioPlayerStatus& status);

    const QString program_;
    Async::Clock& clock_;
    std::unique_ptr<AudioLink> link_;
    Async::Lock connecting_;
    AudioPlayerStatus status_;
    Time toldAt_{};  ///< by the clock's `Uptime`
};

}  // namespace Tavu
