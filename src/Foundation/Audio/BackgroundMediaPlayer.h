#pragma once

#include "AudioLink.h"

#include <Async/Clock.h>
#include <Async/Lock.h>

namespace Tavu {

/// The music player, a process of its own that goes on when the window is closed. This object keeps the status that the
/// process reported last, so that reading it never waits. Main thread only.
class BackgroundMediaPlayer : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;
    /// Only a request to play music starts the process; everything else needs one that runs.
    enum class Start { Never, IfNeeded };

    /// "tavu-audio", beside this program or where programs are installed.
    static QString FindProgram();

    explicit BackgroundMediaPlayer(QString program = FindProgram(), Async::Clock& clock = Async::Clock::Current())
        : program_(std::move(program)), clock_(clock) {}

    /// True when there is a connection afterwards.
    Async::Task<bool> ConnectAsync(Start start);
    bool IsConnected() const { return link_ && link_->IsOpen(); }
    void Disconnect();

    /// `Closed` without a connection.
    AudioPlayerStatus::State State() const { return status_.state; }
    bool IsPlaying() const { return status_.IsPlaying(); }
    bool IsOpen() const { return status_.IsOpen(); }
    /// Advances by the clock while music plays.
    Time Position() const;
    Time Duration() const { return status_.duration; }
    bool IsMuted() const { return status_.isMuted; }

    // Without a connection, these do nothing.

    void Play() { Send(AudioRequest::Play{}); }
    void Pause() { Send(AudioRequest::Pause{}); }
    void Stop() { Send(AudioRequest::Stop{}); }
    void SetPosition(Time position);
    void SetVolume(double volume) { Send(AudioRequest::SetVolume{volume}); }
    /// Also sent to a process that is started later.
    void SetMuted(bool isMuted);

    /// Ends the process, so that it forgets its playlist: when another user signs in, and for music that must not go
    /// on. Also reaches a process to which there is no connection yet.
    void Shutdown();

    /// `id` is the number of the request; 0 when no answer is needed. False without a connection.
    bool Send(const AudioRequest::Any& request, qint64 id = 0);

signals:
    /// `id` is the number of the request that is answered; 0 for a notification.
    void newsReceived(const Tavu::AudioNews::Any& news, qint64 id);
    void statusChanged();
    /// The process has ended or refused the connection.
    void disconnected();

private:
    bool TryConnect();
    bool StartProgram() const;
    void OnNewsReceived(const AudioNews::Any& news, qint64 id);
    void SetStatus(const AudioPlayerStatus& status);

    const QString program_;
    Async::Clock& clock_;
    std::unique_ptr<AudioLink> link_;
    Async::Lock connecting_;
    AudioPlayerStatus status_;
    Time toldAt_{};  ///< when `status_` was received, by the clock's `Uptime`
};

}  // namespace Tavu
