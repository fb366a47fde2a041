#pragma once

#include "VideoPlayback.h"

#include <App/Views/Video/VideoPlayerPageDataSource.h>
#include <Foundation/MediaDecision/MediaDecisionEngine.h>

namespace Tavu {

/// Why a video cannot be played, for the user. The title goes above the text.
struct VideoRefusal : TavuNet::TavuException {
    VideoRefusal(QString title, const QString& text) : TavuException(text), title(std::move(title)) {}

    QString title;
};

/// The versions of an item that may still be tried when a server refuses to play one.
class PlayableMedia {
public:
    using Media = MediaDecisionEngine::Media;

    explicit PlayableMedia(Media all) : all_(std::move(all)), candidates_(all_) {}

    const Media& Candidates() const { return candidates_; }
    /// The server's own decision, which is followed when no other version is left.
    const std::optional<ServerMediaDecision>& ServerDecision() const { return serverDecision_; }
    void Follow(std::optional<ServerMediaDecision> serverDecision) { serverDecision_ = std::move(serverDecision); }

    /// False when there is no use in trying again.
    bool TryAgain(const ServerMediaDecision& refusal);

private:
    const Media all_;
    Media candidates_;
    bool hasTriedAlternatives_ = false;
    std::optional<ServerMediaDecision> serverDecision_;
};

/// Decides how the video of a page is played, and prepares its parts. Asks the user where the application cannot
/// decide, as on a metered network. Main thread only.
class VideoPlaybackPlanner : public Async::Object {
public:
    using Item = VideoPlayerPageDataSource::Item;
    using Time = std::chrono::milliseconds;

    /// `place` is where playback ended last, if it has started before. It counts only for the same version.
    explicit VideoPlaybackPlanner(std::shared_ptr<VideoPlayerPageDataSource> data, std::optional<VideoPlace> place = {})
        : data_(std::move(data)), place_(place) {}

    /// The result has no parts when the user decides against playing on this network. Fails with a `VideoRefusal`.
    Async::Task<std::shared_ptr<VideoPlayback>> PrepareAsync(std::optional<ServerMediaDecision> serverDecision,
                                                             std::stop_token token);

    /// After other streams were selected in `item`: whether playback can continue without a restart, because all files
    /// can still be played directly. Then `playback` contains the new decisions.
    Async::Task<bool> CanGoOnAsync(std::shared_ptr<VideoPlayback> playback, Item item, std::stop_token token);

private:
    using ServerDecision = std::optional<ServerMediaDecision>;
    using Playback = std::shared_ptr<VideoPlayback>;

    PlayableMedia::Media GetMedia(const TavuNet::TavuItem& item) const;
    Async::Task<MediaChoice> ChooseMediaAsync(Item item, PlayableMedia::Media candidates,
                                              std::optional<VideoQuality> quality, ServerDecision serverDecision,
                                              std::stop_token token);
    Async::Task<bool> WantsOriginalInsteadAsync(Item item, MediaChoice choice, std::stop_token token);
    Async::Task<Playback> PlanAsync(Item item, PlayableMedia::Media candidates, ServerDecision serverDecision,
                                    std::stop_token token);
    Async::Task<Playback> PreparePartsAsync(MediaChoice choice, std::stop_token token);
    /// `session` is the session of a conversion.
    Async::Task<PartPlaybackContext> GetPartPlaybackContextAsync(std::shared_ptr<PartPlaybackQuality> plan,
                                                                 QString session, Time position, std::stop_token token);
    Async::Task<> KeepLanguagesAsync(MediaChoice choice, std::stop_token token);

    const std::shared_ptr<VideoPlayerPageDataSource> data_;
    const std::optional<VideoPlace> place_;
};

}  // namespace Tavu
