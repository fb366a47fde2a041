#pragma once

#include "MediaChoice.h"
#include "PlaybackRules.h"
#include "ServerMediaDecision.h"

namespace Tavu {

/// Chooses which version of an item to play, and decides for each of its parts whether the file is played directly, or
/// a server remuxes or transcodes it. Made for one item; belongs to one thread.
///
///     const auto engine = Async::Make<MediaDecisionEngine>(film);
///     const MediaChoice choice = co_await engine->ChooseMediaAsync({}, token);
class MediaDecisionEngine : public Async::Object {
public:
    using Media = std::vector<std::shared_ptr<TavuNet::TavuMedia>>;

    /// Chooses among all versions of `item`, which comes from a server.
    explicit MediaDecisionEngine(std::shared_ptr<TavuNet::TavuItem> item);
    /// Chooses among these versions: a single one when the user has selected it.
    MediaDecisionEngine(std::shared_ptr<TavuNet::TavuItem> item, Media availableMedia);

    /// Hosts of channels whose files are only seekable through our own proxy. Set at the start from the installation's
    /// settings.
    static inline QStringList sitesRequiringForceAcceptByteRanges;

    ForceMediaDecisions forceMediaDecision;
    /// True when a downloaded copy is preferred to the server's versions; false when it is only used if the server has
    /// none.
    bool isSyncedItemPreferred = true;
    /// The quality from the preferences, unless the caller sets another one.
    std::optional<VideoQuality> videoQuality;

    /// `serverDecision` is the answer of a server that has refused an earlier choice. Fails with a `TavuException` for
    /// the user when nothing can be played.
    Async::Task<MediaChoice> ChooseMediaAsync(std::optional<ServerMediaDecision> serverDecision, std::stop_token token);

private:
    using Decision = std::shared_ptr<PartDecision>;
    using ServerAnswer = std::optional<ServerMediaDecision>;

    Async::Task<std::vector<MediaChoice>> GetCandidatesAsync(std::stop_token token);
    /// Removes the choices that cannot be played.
    void AnalyzeMedia(std::vector<MediaChoice>& choices, const ServerAnswer& serverDecision) const;
    void AnalyzeMedia(MediaChoice& choice, const ServerAnswer& serverDecision) const;
    /// The first of the best versions. A version is as good as its worst part.
    MediaChoice& FindBest(std::vector<MediaChoice>& choices) const;

    PlaybackRules Rules() const { return {client_->Connection(), videoQuality, forceMediaDecision}; }
    /// Null when the part cannot be played.
    Decision CreatePartDecision(const MediaChoice& choice, const std::shared_ptr<TavuNet::TavuPart>& part,
                                int partIndex) const;
    Decision ParseServerDecision(const std::shared_ptr<TavuNet::TavuPart>& part, int partIndex,
                                 const ServerMediaDecision& serverDecision) const;

    void SetDirectPlayParameters(PartDecision& decision) const;
    void SetTranscodeParameters(PartDecision& decision) const;
    void SetTranscodeParameters(PartDecision& decision, const ServerMediaDecision& serverDecision) const;
    void SetDecisionLocalProxyInfo(PartDecision& decision) const;
    /// The qualities that the user may switch to, within `maxVideoBitrate`.
    std::vector<VideoQuality> GetAvailableVideoQualities(std::optional<int> maxVideoBitrate) const;
    std::shared_ptr<TavuNet::TavuMedia> GetHighestResolutionMedia(std::optional<int> maxVideoBitrate) const;

    const std::shared_ptr<TavuNet::TavuItem> item_;
    const TavuNet::TavuClient::Pointer client_;
    const MediaNetworkLocation location_;
    Media availableMedia_;
};

}  // namespace Tavu
