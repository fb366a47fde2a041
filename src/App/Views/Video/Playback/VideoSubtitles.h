#pragma once

#include "VideoPlayer.h"
#include "WebVttReader.h"

#include <App/Binding/BindableBase.h>
#include <Async/Scope.h>
#include <Foundation/MediaDecision/PartPlaybackQuality.h>

#include <set>

namespace Tavu {

/// The text of the subtitles at the present position, for the page to show: of those in a file on this device, which
/// the player reads, and of those that a server sends separately from the video. Fetches the latter during playback;
/// the server converts them on request, from a given position on. Main thread only.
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
    /// A user who looks for a position seeks many times. Only after this pause the server gets a request.
    static constexpr std::chrono::milliseconds SeekPause{500};

    /// `player` plays the video, and outlives this object.
    explicit VideoSubtitles(VideoPlayer& player, Async::Clock& clock = Async::Clock::Current());

    /// The text to show at the present position; empty when there is none.
    const QString& Text() const { return text_; }
    /// In percent of the default size.
    int Size() const { return size_; }

    /// Shows the selected subtitles of the present part if they are separate from the video, and removes all others.
    /// For a downloaded part they come from a file that was downloaded with it, or from its server while that is
    /// reachable. `videoSession` is the session in which the server converts the video, `streamOffset` the position in
    /// the part where its stream begins.
    void Start(std::shared_ptr<PartPlaybackQuality> part, QString videoSession, Time streamOffset);
    /// Removes the subtitles. The task ends when the server knows that it need not convert more.
    Async::Task<> StopAsync();

    /// The session in which a server converts only subtitles. It ends unless it is pinged. Empty when there is none.
    QString StandaloneSession() const { return fetched_ && fetched_->isStandalone ? fetched_->session : QString(); }
    /// The server of that session.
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
        Time begin{};  ///< the position in the player's file from which they are requested; cues count in the same way
        bool isFailureTold = false;  ///< each seek asks the server again, but the user need not read it again
    };

    Async::Task<> StartForCopyAsync(std::shared_ptr<PartDecision> copy, std::shared_ptr<TavuNet::TavuStream> stream,
                                    std::stop_token token);
    void Fetch();
    Async::Task<> FetchAsync(Fetched what, std::stop_token token);
    /// Tells the user why no subtitles appear.
    void TellFailure();
    /// Returns the HTTP status of the answer, once all of it was read.
    Async::Task<int> ReadAsync(QUrl address, std::stop_token token);
    void Add(std::vector<SubtitleCue> cues);
    void OnSeekCompleted();
    Async::Task<> FetchAfterSeekAsync(std::stop_token token);
    /// Shows the text for `position`, and schedules the next change.
    void ShowAt(Time position);
    Async::Task<> ShowLaterAsync(Time wait, Time position, std::stop_token token);

    VideoPlayer& player_;
    Async::Clock& clock_;
    QString text_;
    int size_ = 100;

    std::optional<Fetched> fetched_;
    QString textInFile_;  ///< what the player has read in its file, for the present position
    std::set<SubtitleCue> cues_;
    Time receivedUntil_{};     ///< the end of the last cue that has arrived since the request
    bool isComplete_ = false;  ///< all cues from `begin` on have arrived
    Async::Latest fetch_{Token()};
    Async::Latest nextChange_{Token()};
};

}  // namespace Tavu
