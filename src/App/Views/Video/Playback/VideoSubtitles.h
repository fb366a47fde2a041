#pragma once

#include "VideoPlayer.h"
#include "WebVttReader.h"

#include <App/Binding/BindableBase.h>
#include <Async/Scope.h>
#include <Foundation/MediaDecision/PartPlaybackQuality.h>

#include <set>

namespace Tavu {

/// The subtitles that a server sends beside a video: has them fetched while it plays, and knows which text stands in
/// the picture. The server converts them as they are needed, from a position on. Main thread only.
class VideoSubtitles : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("")
    Q_PROPERTY(QString text READ Text NOTIFY textChanged)
    Q_PROPERTY(int size READ Size NOTIFY sizeChanged)

public:
    using Time = std::chrono::milliseconds;

    /// A server that has failed is asked again after this time.
    static constexpr std::chrono::seconds RetryPause{5};
    /// Who looks for a place makes many steps; the server hears of the last one.
    static constexpr std::chrono::milliseconds SeekPause{500};

    /// Those of what `player` plays; it lives longer.
    explicit VideoSubtitles(VideoPlayer& player, Async::Clock& clock = Async::Clock::Current());

    /// Empty while nobody speaks.
    const QString& Text() const { return text_; }
    /// In percent of the usual one.
    int Size() const { return size_; }

    /// Brings those that are selected in the part that plays, if they come beside the video, and takes all others away.
    /// Those of a copy on this device may have been taken along, or come from its server while that is there.
    /// `videoSession` is where a server converts the video, `streamOffset` where in the part its stream begins.
    void Start(std::shared_ptr<PartPlaybackQuality> part, QString videoSession, Time streamOffset);
    /// Takes them away. The task ends when the server knows.
    Async::Task<> StopAsync();

    /// The session in which a server converts nothing but subtitles: it ends unless somebody pings it. Empty without.
    QString StandaloneSession() const { return fetched_ && fetched_->isStandalone ? fetched_->session : QString(); }
    /// Who converts there.
    TavuNet::TavuClient::Pointer StandaloneServer() const {
        return TavuNet::TavuClient::FromItem(*fetched_->part->decision->item);
    }

signals:
    void textChanged();
    void sizeChanged();

private:
    struct Fetched {
        std::shared_ptr<PartPlaybackQuality> part;
        QString session;
        bool isStandalone = false;
        Time streamOffset{};
        Time begin{};  ///< by the player's time, as those of the cues
    };

    Async::Task<> StartForCopyAsync(std::shared_ptr<PartDecision> copy, std::shared_ptr<TavuNet::TavuStream> stream,
                                    std::stop_token token);
    void Fetch();
    Async::Task<> FetchAsync(Fetched what, std::stop_token token);
    /// The status of the answer, once everything in it was read.
    Async::Task<int> ReadAsync(QUrl address, std::stop_token token);
    void Add(std::vector<SubtitleCue> cues);
    void OnSeekCompleted();
    Async::Task<> FetchAfterSeekAsync(std::stop_token token);
    /// Shows what stands in the picture at `position`, and goes on with the film.
    void ShowAt(Time position);
    Async::Task<> ShowLaterAsync(Time wait, Time position, std::stop_token token);

    VideoPlayer& player_;
    Async::Clock& clock_;
    QString text_;
    int size_ = 100;

    std::optional<Fetched> fetched_;
    std::set<SubtitleCue> cues_;
    Time reached_{};           ///< the end of the last cue that came since `begin` was asked for
    bool isComplete_ = false;  ///< from `begin` on
    Async::Latest fetch_{Token()};
    Async::Latest next_{Token()};
};

}  // namespace Tavu
