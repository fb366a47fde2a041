#pragma once

#include <Async/Scope.h>
#include <Foundation/Audio/AudioLink.h>
#include <Platform/Media/Mpv.h>

namespace Tavu {

/// Plays the sound of one file after the other. Main thread only.
class AudioPlayer : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;
    using State = AudioPlayerStatus::State;

    /// `options` are for tests: {"ao", "null"}.
    static std::shared_ptr<AudioPlayer> Make(Platform::Mpv::Options options = {});

    /// Another file will come, to be played from there: what plays ends. A pause lasts until somebody wants to hear it.
    void Expect(Time position);
    /// Plays it from there.
    void Open(const QUrl& address, Time position);
    /// Opening that address then goes on without a silence, if it is at the same server as what plays. Empty for none.
    void Follow(const QUrl& address);
    void Play() { SetPaused(false); }
    void Pause() { SetPaused(true); }
    /// Nothing comes any more.
    void Stop();
    /// It cannot go on for now. Whoever tries again finds its position.
    void GiveUp() { End(Phase::Closed); }
    void SetPosition(Time position);
    /// From 0 to 1.
    void SetVolume(double volume);
    void SetMuted(bool isMuted);

    AudioPlayerStatus Status() const { return {CurrentState(), position_, duration_, isMuted_}; }

signals:
    /// The state is another, or the position has jumped.
    void statusChanged();
    void positionChanged();
    void ended();
    void failed(const QString& message);

private:
    enum class Phase { Closed, Opening, Open, Stopped };

    Async::Task<> StartAsync(Platform::Mpv::Options options);
    State CurrentState() const;
    void Load();
    void SetPaused(bool isPaused);
    void SetPhase(Phase phase);
    void End(Phase phase);
    bool Drop();
    void OnTold(const mpv_event& event);
    void OnChange(const QByteArray& property, const QVariant& value);
    void TellDuration();
    void OnEnd(const mpv_event_end_file& end);
    bool HasPlayedAll() const;

    std::unique_ptr<Platform::Mpv> mpv_;
    QString startFailure_;  ///< why there will never be one

    Phase phase_ = Phase::Closed;
    bool isPaused_ = false;
    bool isBuffering_ = false;
    double volume_ = 1;
    bool isMuted_ = false;

    // Of the file that was opened last.

    QUrl address_;            ///< empty while it is not known yet
    quint64 loading_ = 0;     ///< the number of its command; 0 when it is over
    qint64 entry_ = 0;        ///< libmpv's number for it
    bool isCurrent_ = false;  ///< else events still tell of the file before
    Time position_{}, duration_{}, toldDuration_{};
    std::optional<Time> wantedPosition_;  ///< since it began to open
    quint64 seeking_ = 0;                 ///< the number of that command, until then positions are those before
    qint64 size_ = 0, bytesPlayed_ = 0;   ///< 0 when it has no size

    /// What libmpv begins by itself when that file is over.
    struct {
        QUrl address;
        quint64 loading = 0;
        qint64 entry = 0;  ///< 0 until it has answered
    } next_;
};

}  // namespace Tavu
