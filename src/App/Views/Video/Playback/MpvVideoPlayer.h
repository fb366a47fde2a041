#pragma once

#include "VideoPlayer.h"

#include <Async/Scope.h>
#include <Platform/Media/Mpv.h>

#include <map>

namespace Tavu {

/// Plays with libmpv, which loads when the first player is made. A film begins when a `VideoPicture` shows this player.
class MpvVideoPlayer : public VideoPlayer, public Async::Object {
    Q_OBJECT

public:
    /// `options` of libmpv's come on top of those that every film has.
    static std::shared_ptr<MpvVideoPlayer> Make(Platform::Mpv::Options options = {});

    void Open(Source source) override;
    void Play() override { SetPaused(false); }
    void Pause() override { SetPaused(true); }
    void Stop() override;
    Async::Task<bool> SeekAsync(std::chrono::milliseconds position) override;

    PlayerState State() const override;
    std::chrono::milliseconds Position() const override { return file_.position; }
    std::chrono::milliseconds Duration() const override { return file_.duration; }
    bool CanSeek() const override { return file_.canSeek; }
    double BufferingProgress() const override { return file_.bufferingProgress; }

    double Volume() const override { return volume_; }
    void SetVolume(double volume) override;
    bool IsMuted() const override { return isMuted_; }
    void SetMuted(bool isMuted) override;

    int SelectedAudioTrack() const override { return file_.audioTrack; }
    void SelectAudioTrack(int index) override;
    void SelectSubtitles(std::optional<int> streamIndex) override;
    void ShowSubtitles(const QString& file) override;

    // For `VideoPicture`.

    /// What to draw; null until `pictureWanted`.
    Platform::Mpv::Handle Handle() const { return mpv_ ? mpv_->Shared() : nullptr; }
    /// Who makes pictures of a film. A card that is not there would be looked for, again and again.
    enum class Decoder { GraphicsCard, Processor };
    /// From now on the pictures can be drawn. Films wait for that.
    void OnPictureReady(Decoder decoder);
    /// It fills the item, and loses what is too much.
    void SetZoomed(bool isZoomed);

signals:
    void pictureWanted();

private:
    enum class Phase { Closed, Opening, Playing, Stopped };

    /// What is known of the file that was opened last.
    struct File {
        Source source;
        quint64 loading = 0;                          ///< the number of its command
        qint64 entry = 0;                             ///< libmpv's number for it
        bool isCurrent = false;                       ///< else events still tell of the file before
        std::optional<quint64> hook;                  ///< at which it waits for `ContinueWhenReady`
        bool isKnown = false;                         ///< its tracks and duration
        std::vector<std::optional<int>> audioTracks;  ///< libmpv's numbers for those of the source
        std::map<int, int> subtitles;                 ///< and for these, by their place in the file

        std::chrono::milliseconds position{}, toldPosition{}, duration{};
        std::chrono::milliseconds soughtPosition{};  ///< where it was sent last
        bool canSeek = true;                         ///< until it is known
        bool isBuffering = false;
        double bufferingProgress = 0;
        int audioTrack = -1;

        // To be judged when the log was read, too.
        std::optional<bool> hasPicture;
        std::optional<mpv_event_end_file> end;

        int rotation = 0;  ///< by how many degrees its pictures are to be turned
        bool hadDecodingTrouble = false;
        qint64 size = 0, bytesPlayed = 0;  ///< 0 when it has no size
    };

    struct Seek {
        quint64 command = 0;      ///< none until the file plays
        bool isAccepted = false;  ///< so the next restart of the player is due to it
        bool isLong = false;      ///< the server has to send what is there
        Async::Completion<bool> end;
    };

    Async::Task<> StartAsync(Platform::Mpv::Options options);
    void Load();
    void SetPaused(bool isPaused);
    void SetPhase(Phase phase);
    /// Ends what goes on in the file; its events are no longer ours.
    void Leave();
    void BeginSeek();
    void EndSeek(bool hasArrived);
    void OnSeekOver(bool hasArrived);
    Async::Task<> WaitForSeekAsync(std::stop_token token);
    void Fail(const PlayerError& error);

    void OnEvent(const mpv_event& event);
    void OnCommandReply(const mpv_event& event);
    void OnHook(quint64 hook);
    void OnAnswer(const QByteArray& property, const QVariant& value);
    void OnChange(const QByteArray& property, const QVariant& value);
    void OnTracks(const QVariantList& tracks);
    void OnPosition(std::chrono::milliseconds position);
    bool IsGap(std::chrono::milliseconds begin, std::chrono::milliseconds end) const;
    bool IsKnownGap(std::chrono::milliseconds end);
    void OnSoundLeapt(std::chrono::milliseconds end);
    void OnRestart();
    void OnEventsDelivered();
    void Start(bool hasPicture);
    void End(const mpv_event_end_file& end);
    bool HasPlayedAll() const;
    void OnUnplayable(PlayerError::Cause error);
    Async::Task<> TellWhyUnplayableAsync(QUrl address, PlayerError::Cause error, std::stop_token token);
    void OnLog(const QByteArray& source, const QByteArray& line);
    void ContinueWhenReady();

    std::unique_ptr<Platform::Mpv> mpv_;
    QString startFailure_;            ///< why there will never be one
    std::optional<Decoder> decoder_;  ///< none until the pictures can be drawn

    Phase phase_ = Phase::Closed;
    bool isPaused_ = true;
    double volume_ = 1;
    bool isMuted_ = false;
    bool isZoomed_ = false;
    File file_;
    std::optional<Seek> seek_;
    std::vector<std::chrono::milliseconds> gapEnds_;  ///< where it went on behind missing pieces
    std::chrono::milliseconds toldAt_{};              ///< the last news, by the clock's `Uptime`
    Async::Latest waiting_{Token()};                  ///< for its end
    Async::Latest question_{Token()};                 ///< to the server, what was wrong
};

}  // namespace Tavu
