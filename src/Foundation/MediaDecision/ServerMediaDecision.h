#pragma once

#include "PartDecision.h"

#include <Net/Http/TavuClient.h>
#include <Net/Model/MediaSettings.h>
#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// A server's own decision on how something should be played: codes with their reasons, and usually the one medium that
/// it would send, with its parts and streams.
class ServerMediaDecision {
public:
    explicit ServerMediaDecision(std::shared_ptr<TavuNet::TavuContainer> container);

    using Info = TavuNet::TavuServerDecisionInfo;
    Info Termination() const { return InfoOf("terminationCode", "terminationText"); }  ///< why the session has to end
    Info GeneralDecision() const { return InfoOf("generalDecisionCode", "generalDecisionText"); }
    /// On the decision that we had made.
    Info MdeDecision() const { return InfoOf("mdeDecisionCode", "mdeDecisionText"); }
    Info DirectPlayDecision() const { return InfoOf("directPlayDecisionCode", "directPlayDecisionText"); }
    Info TranscodeDecision() const { return InfoOf("transcodeDecisionCode", "transcodeDecisionText"); }

    bool IsTerminationRequested() const { return container_->Has("terminationCode"); }
    bool HasDecisionPart() const;
    /// Deciding again, with this answer in mind, would not help.
    bool IsFatal() const;
    /// The explanation to show to the user.
    QString GetErrorMessage() const;

    // The medium that the server would send. These functions fail with a `TavuException` without a decision part.

    std::shared_ptr<TavuNet::TavuItem> GetDecisionItem() const;
    std::shared_ptr<TavuNet::TavuMedia> GetDecisionMedia() const;
    /// Also fails when the server decided on other media.
    std::shared_ptr<TavuNet::TavuPart> GetDecisionPartFor(const TavuNet::TavuPart& originalPart) const;
    TavuNet::MediaResolution GetMediaResolution(const TavuNet::TavuPart& originalPart) const;

    /// In kbit/s; none when the server does not say.
    std::optional<int> GetAvailableBandwidth() const;
    /// The quality nearest to the bandwidth at this resolution; none when the server names no bandwidth.
    std::optional<VideoQuality> GetVideoQuality(const TavuNet::MediaResolution& resolution) const;

    /// Writes the reasons to the log.
    void Dump() const;

private:
    Info InfoOf(std::string_view code, std::string_view text) const { return Info(*container_, code, text); }

    std::shared_ptr<TavuNet::TavuContainer> container_;
};

/// The server refuses the decision that we had made.
struct TavuServerMediaDecisionErrorException : TavuNet::TavuException {
    explicit TavuServerMediaDecisionErrorException(ServerMediaDecision decision);

    bool IsFatal() const { return mediaDecision.IsFatal(); }

    ServerMediaDecision mediaDecision;
};

/// Asks the server of `client`, which has to support this question.
Async::Task<ServerMediaDecision> GetServerDecisionAsync(TavuNet::TavuClient::Pointer client,
                                                        std::shared_ptr<const PartDecision> decision,
                                                        TavuNet::MediaSettings settings, QString session,
                                                        std::chrono::milliseconds offset, MediaSelection selection,
                                                        std::stop_token token);

}  // namespace Tavu
