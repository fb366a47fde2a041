#pragma once

#include "MediaChoice.h"
#include "PlaybackRules.h"
#include "ServerMediaDecision.h"

namespace Tavu {

/// Decides, before something is played, which version of it that is, and for each part whether it is played as it is,
/// or a server copies its streams into another container or converts them. Made for one item; belongs to one thread.
///
///     const auto engine = Async::Make<MediaDecisionEngine>(film);
///     const MediaChoice choice = co_await engine->ChooseMediaAsync({}, token);
class MediaDecisionEngine : public Async::Object {
public:
    using Media = std::vector<std::shared_ptr<TavuNet::TavuMedia>>;

    /// Among all versions of `item`, which a server sent.
    explicit MediaDecisionEngine(std::shared_ptr<TavuNet::TavuItem> item);
    /// Among these: a single one when the user has chosen.
    MediaDecisionEngine(std::shared_ptr<TavuNet::TavuItem> item, Media availableMedia);

    /// Hosts of channels whose files only our own proxy makes seekable. The installation names them at the start.
    static inline QStringList sitesRequiringForceAcceptByteRanges;

    ForceMediaDecisions forceMediaDecision;
    /// A synced copy is played instead of what the server has, rather than when that has nothing.
    bool isSyncedItemPreferred = true;
    /// That of the preferences, unless somebody sets another one.
    std::optional<VideoQuality> videoQuality;

    /// `serverDecision` is the answer of a server that has refused an earlier choice. Fails with a `TavuException` for
    /// the user when nothing can be played.
    Async::Task<MediaChoice> ChooseMediaAsync(std::optional<ServerMediaDecision> serverDecision, std::stop_token token);

private:
    using Decision = std::shared_ptr<PartDecision>;
    using ServerAnswer = std::optional<ServerMediaDecision>;

    Async::Task<std::vector<MediaChoice>> GetCandidatesAsync();
    /// Drops those that cannot be played.
    void AnalyzeMedia(std::vector<MediaChoice>& choices, const ServerAnswer& serverDecision) const;
    void AnalyzeMedia(MediaChoice& choice, const ServerAnswer& serverDecision) const;
    /// The first of the best. Media are as good as their worst part.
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
    /// What the user may switch to, within `maxVideoBitrate`.
    std::vector<VideoQuality> GetAvailableVideoQualities(std::optional<int> maxVideoBitrate) const;
    std::shared_ptr<TavuNet::TavuMedia> GetHighestResolutionMedia(std::optional<int> maxVideoBitrate) const;

    const std::shared_ptr<TavuNet::TavuItem> item_;
    const TavuNet::TavuClient::Pointer client_;
    const MediaNetworkLocation location_;
    const Media availableMedia_;
};

}  // namespace Tavu
