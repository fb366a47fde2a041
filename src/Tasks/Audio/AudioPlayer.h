#pragma once

#include <Async/Scope.h>
#include <Foundation/Audio/AudioLink.h>
#include <Foundation/Playback/PlayerError.h>
#include <Platform/Media/Mpv.h>

namespace Tavu {

/// Describes a song that its server converts while sending it. Such a stream does not tell its length, and only the
/// part that has arrived can be sought. All is zero for other files.
struct SongConversion {
    std::chrono::milliseconds begin{};   ///< the position in the song where the stream begins
    std::chrono::milliseconds length{};  ///< the length of the whole song
};

/// Plays the sound of one file after the other. Main thread only.
class AudioPlayer : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;
    using State = AudioPlayerStatus::State;

    /// `options` are for tests: {"ao", "null"}.
    static std::shared_ptr<AudioPlayer> Make(Platform::Mpv::Options options = {});

    /// Announces that another file will be played from `position`, and ends the present one. A pause lasts until
    /// `Play`.
    void Expect(Time position);
    /// Plays the file at `address` from `position`, which is a position in the song.
    void Open(const QUrl& address, Time position, SongConversion conversion = {});
    /// Announces the file that comes next. Opening it then continues without a gap, unless the present one is on
    /// another server. An empty address cancels this.
    void SetNext(const QUrl& address);
    void Play() { SetPaused(false); }
    void Pause() { SetPaused(true); }
    /// Ends playback.
    void Stop();
    /// Ends playback because it cannot continue now. The position is kept for another attempt.
    void GiveUp() { End(Phase::Closed); }
    void SetPosition(Time position);
    /// `volume` is from 0 to 1.
    void SetVolume(double volume);
    void SetMuted(bool isMuted);

    double Volume() const { return volume_; }
    AudioPlayerStatus Status() const { return {CurrentState(), position_, Duration(), isMuted_}; }

signals:
    /// The state has changed, or the position has jumped.
    void statusChanged();
    void positionChanged();
    /// The user wants to hear a part of a converted song that is not in the stream, or has not arrived yet. The song
    /// has to be opened again from there.
    void leftStream(std::chrono::milliseconds position);
    void volumeChanged();
    void ended();
    /// The file can be played, but it has no sound at the position from which it was opened: it is shorter than its
    /// server believes, or its connection was lost.
    void foundNothing();
    void failed(const Tavu::PlayerError& error);

private:
    enum class Phase { Closed, Opening, Open, Stopped };

    Async::Task<> StartAsync(Platform::Mpv::Options options);
    State CurrentState() const;
    /// The length of the song. Only for an endless stream is it what has arrived.
    Time Duration() const { return std::max(conversion_.begin + duration_, conversion_.length); }
    bool CanSeekTo(Time position) const;
    void Load();
    Async::Task<> WatchStartAsync(std::stop_token token);
    void SetPaused(bool isPaused);
    void SetPhase(Phase phase);
    void End(Phase phase);
    bool Drop();
    void OnEvent(const mpv_event& event);
    void OnChange(const QByteArray& property, const QVariant& value);
    void TellDuration();
    void OnEnd(const mpv_event_end_file& end);
    void Close();
    void Fail(PlayerError::Cause cause);

    std::unique_ptr<Platform::Mpv> mpv_;
    QString startFailure_;  ///< why libmpv could not be started; then it never will be

    Phase phase_ = Phase::Closed;
    bool isPaused_ = false;
    bool isBuffering_ = false;
    double volume_ = 1;
    bool isMuted_ = false;

    // These describe the file that was opened last.

    QUrl address_;            ///< empty while it is not known yet
    quint64 loading_ = 0;     ///< number of the command that loaded it; 0 when it has ended
    qint64 entry_ = 0;        ///< its number in libmpv's playlist
    bool isCurrent_ = false;  ///< false while libmpv still reports events of the file before
    SongConversion conversion_;
    Time position_{};  ///< in the song
    Time duration_{};  ///< as libmpv knows it: while a stream without a length comes in, of what has arrived
    Time toldDuration_{};
    std::optional<Time> wantedPosition_;  ///< set by a seek while the file is opening
    quint64 seeking_ = 0;  ///< number of the last seek command; until it is done, libmpv reports the old positions
    qint64 size_ = 0, bytesPlayed_ = 0;  ///< 0 when the size is unknown

    /// The file that libmpv begins by itself after the present one.
    struct {
        QUrl address;
        quint64 loading = 0;
        qint64 entry = 0;  ///< 0 until libmpv has answered the command
    } next_;
    Async::Latest start_{Token()};  ///< runs while a file is opening
};

}  // namespace Tavu
