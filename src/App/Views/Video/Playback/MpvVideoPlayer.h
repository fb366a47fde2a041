#pragma once

#include "VideoPlayer.h"

#include <Async/Scope.h>
#include <Net/Http/HttpBinaryTransfer.h>
#include <Platform/Media/Mpv.h>

#include <map>

namespace Tavu {

/// Plays with libmpv, which is loaded with the first player. A film starts only when a `VideoPicture` shows this
/// player.
class MpvVideoPlayer : public VideoPlayer, public Async::Object {
    Q_OBJECT

public:
    /// `options` are added to the libmpv options that every film has.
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

    /// The handle from which the pictures are drawn; null until `pictureWanted`.
    Platform::Mpv::Handle Handle() const { return mpv_ ? mpv_->Shared() : nullptr; }
    /// What decodes a film. On a device without a graphics card libmpv must not look for one, since it would do so
    /// again and again.
    enum class Decoder { GraphicsCard, Processor };
    /// `VideoPicture` can draw from now on. Opened files wait for this before they start.
    void OnPictureReady(Decoder decoder);
    /// Crops the picture to fill the item.
    void SetZoomed(bool isZoomed);
    /// Lifts the subtitles in the picture above what covers this part of its height.
    void SetCoveredPart(double part);

signals:
    void pictureWanted();

private:
    enum class Phase { Closed, Opening, Playing, Stopped };

    /// The file that was opened last.
    struct File {
        Source source;
        quint64 loading = 0;                          ///< the number of the command that loads it
        qint64 entry = 0;                             ///< libmpv's id of its playlist entry
        bool isCurrent = false;                       ///< false while events are still about the previous file
        std::optional<quint64> hook;                  ///< the libmpv hook at which it waits for `ContinueWhenReady`
        bool isKnown = false;                         ///< whether its tracks and duration are known
        std::vector<std::optional<int>> audioTracks;  ///< libmpv's track ids of `source.audioTracks`
        std::map<int, int> subtitles;                 ///< libmpv's track ids of the subtitles, by stream index

        std::chrono::milliseconds position{}, reportedPosition{}, duration{};
        std::chrono::milliseconds seekTarget{};  ///< the position of the last seek or, before that, of the start
        bool canSeek = true;                     ///< assumed until libmpv reports it
        bool isBuffering = false;
        double bufferingProgress = 0;
        std::chrono::milliseconds loadedAhead{};  ///< how much has arrived beyond the position
        bool isLoading = true;                    ///< false while libmpv wants no more, or has everything
        int audioTrack = -1;

        // Handled in `OnEventsDelivered`: the log lines, which come last, may explain them.
        std::optional<bool> hasPicture;
        std::optional<mpv_event_end_file> end;

        int rotation = 0;                ///< by how many degrees its pictures have to be turned
        bool isInterlaced = false;       ///< an interlaced picture was shown
        bool areSubtitlesDrawn = false;  ///< libmpv draws the selected subtitles; they are not only text
        bool isSoundOnly = true;         ///< has neither a video track nor a cover
        bool hadDecodingTrouble = false;
        qint64 size = 0, bytesPlayed = 0;  ///< in bytes; `size` is 0 when it is unknown
    };

    struct Seek {
        quint64 command = 0;      ///< the number of the command; 0 until the file plays
        bool isAccepted = false;  ///< libmpv has taken the command, so its next "playback restart" event ends the seek
        bool isLong = false;      ///< takes so long that it counts as buffering
        Async::Completion<bool> end;
    };

    Async::Task<> StartAsync(Platform::Mpv::Options options);
    void Load();
    void SetPaused(bool isPaused);
    void SetPhase(Phase phase);
    /// Ends the seek and the request that belong to the present file, and ignores its further events.
    void AbandonFile();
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
    void OnSubtitleFormat(const QByteArray& codec);
    void OnPosition(std::chrono::milliseconds position);
    /// Call it when something has changed that decides whether the film needs the whole line.
    void ShareLine();
    bool IsGap(std::chrono::milliseconds begin, std::chrono::milliseconds end) const;
    bool IsKnownGap(std::chrono::milliseconds end);
    void OnAudioJump(std::chrono::milliseconds end);
    void OnRestart();
    void OnEventsDelivered();
    void Start(bool hasPicture);
    void End(const mpv_event_end_file& end);
    void OnUnplayable(PlayerError::Cause error);
    Async::Task<> DiagnoseAsync(QUrl address, PlayerError::Cause error, std::stop_token token);
    void OnLog(const QByteArray& source, const QByteArray& line);
    void ContinueWhenReady();

    std::unique_ptr<Platform::Mpv> mpv_;
    QString startFailure_;            ///< why libmpv could not be started; then it never will be
    std::optional<Decoder> decoder_;  ///< none until the pictures can be drawn

    Phase phase_ = Phase::Closed;
    bool isPaused_ = true;
    double volume_ = 1;
    bool isMuted_ = false;
    bool isZoomed_ = false;
    double coveredPart_ = 0;
    File file_;
    std::optional<Seek> seek_;
    std::optional<TavuNet::BinaryTransferPause> transferPause_;  ///< while the film needs the whole line
    std::vector<std::chrono::milliseconds> gapEnds_;  ///< the positions where playback continued after missing segments
    std::chrono::milliseconds lastEventAt_{};         ///< when the last events came, by the clock's `Uptime`
    Async::Latest slowSeek_{Token()};                 ///< until the seek counts as buffering
    Async::Latest statusRequest_{Token()};            ///< asks the server why the file cannot be played
};

}  // namespace Tavu
