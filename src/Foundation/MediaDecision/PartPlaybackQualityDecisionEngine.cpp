#include "PartPlaybackQualityDecisionEngine.h"

#include <Foundation/Preferences/Preferences.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log policyLog{"PartPlaybackQualityDecisionEngine"};

constexpr int musicBitrateOfLimitedQuality = 64;

/// Media on this device cost nothing.
NetworkBehavior GetBehaviorFor(const TavuItem& item) {
    if (TavuClient::FromItem(item)->IsSelf()) return NetworkBehavior::Normal;
    const NetworkBehavior behavior = GetBehavior();
    const bool isIgnored = behavior == NetworkBehavior::Conservative &&
                           !Preferences::Current()->UseBandwidthConservativelyOverMeteredNetworks();
    return isIgnored ? NetworkBehavior::Normal : behavior;
}

/// Restricted users of a home are not asked about what may cost money.
bool IsUserRestricted() {
    const auto& account = TavuServerManager::Published()->MyTavuAccount();
    return account.IsSignedIn() && account.isRestricted;
}

/// Has a server convert the part to a quality in which it can just be recognised.
void LimitQuality(PartDecision& decision) {
    const QString reason = QObject::tr("The network is either metered, roaming or over its data limit");
    decision.directPlay = false;
    decision.directPlayProtocol = StreamingTranscodeProtocol::None;
    decision.transcodeProtocol = GetTranscodeProtocol();
    decision.transcodeInfo =
        MediaTranscodeInfo{.transcodeReason = reason, .transcodeVideoReason = reason, .transcodeAudioReason = reason};
    decision.localProxyInfo.reset();
    if (decision.item->IsVideoItem()) {
        decision.videoQuality = *VideoQuality::Find(VideoQualitySetting::Q320Kbps240p);
        decision.resolution = decision.videoQuality->resolution;
    }
    if (decision.item->IsMusicItem())
        decision.musicBitrate =
            std::min(decision.musicBitrate.value_or(musicBitrateOfLimitedQuality), musicBitrateOfLimitedQuality);
}

}  // namespace

Async::Task<PartPlaybackQualityDecisionEngine::Plan> PartPlaybackQualityDecisionEngine::ChooseQualityAsync(
    std::shared_ptr<PartDecision> decision) {
    const bool wasDirectPlay = decision->directPlay;
    const NetworkBehavior behavior = GetBehaviorFor(*decision->item);
    policyLog.Debug("Using {0} network behavior", EnumName(behavior));
    const NetworkUsageOptIn policy = co_await GetPolicyFromUserAsync(behavior);
    policyLog.Debug("Using {0} policy", EnumName(policy));
    const Plan plan = GetQualityFromUserPolicy(decision, policy);
    if (decision->directPlay != wasDirectPlay) policyLog.Debug("Transcoding due to {0} policy", EnumName(policy));
    co_return plan;
}

Async::Task<NetworkUsageOptIn> PartPlaybackQualityDecisionEngine::GetPolicyFromUserAsync(NetworkBehavior behavior) {
    using enum NetworkUsageOptIn;
    auto& preferences = *Preferences::Current();
    if (behavior == NetworkBehavior::Normal) co_return ProceedWithFullQuality;
    const bool isMetered = behavior == NetworkBehavior::Conservative;
    if (isMetered && (preferences.PromptedUserToUseBandwidthConservativelyOverMeteredNetworks() || IsUserRestricted()))
        co_return preferences.UseBandwidthConservativelyOverMeteredNetworks() ? ProceedWithLimitedQuality
                                                                              : ProceedWithFullQuality;

    if (!optIn_) co_return ProceedWithLimitedQuality;
    if (!optInOutcome_) {
        optInOutcome_ = co_await optIn_(behavior);
        policyLog.Debug("User chose {0} policy", EnumName(*optInOutcome_));
    }
    if (isMetered && optInOutcome_ != Stop && preferences.AreProtectedPreferencesAvailable()) {
        const auto together = preferences.Together();
        preferences.UseBandwidthConservativelyOverMeteredNetworks.Set(optInOutcome_ == ProceedWithLimitedQuality);
        preferences.PromptedUserToUseBandwidthConservativelyOverMeteredNetworks.Set(true);
    }
    co_return *optInOutcome_;
}

PartPlaybackQualityDecisionEngine::Plan PartPlaybackQualityDecisionEngine::GetQualityFromUserPolicy(
    std::shared_ptr<PartDecision> decision, NetworkUsageOptIn policy) const {
    const auto plan = Async::Make<PartPlaybackQuality>(decision);
    plan->play = policy != NetworkUsageOptIn::Stop;
    if (!plan->play) return plan;
    if (policy == NetworkUsageOptIn::ProceedWithLimitedQuality) LimitQuality(*decision);

    plan->settings = MediaSettingsFromPreferences();
    if (decision->directPlay) return plan;
    if (decision->item->IsMusicItem()) plan->settings.musicBitrate = decision->musicBitrate;
    if (!decision->item->IsVideoItem()) return plan;
    policyLog.Debug("Using {0} location, {1}, {2}", EnumName(GetMediaLocation(*decision->item)),
                    decision->resolution.HasValue() ? decision->resolution.ToBroadcastString() : "max resolution",
                    decision->videoQuality ? decision->videoQuality->name : "");
    return plan;
}

MediaSettings PartPlaybackQualityDecisionEngine::MediaSettingsFromPreferences() const {
    const auto& preferences = *Preferences::Current();
    using enum ForceMediaDecision;
    return {
        .musicBitrate = preferences.MusicTranscodeBitrate(),
        .subtitleSize = preferences.SubtitleSize(),
        .audioBoost = preferences.AudioBoost(),
        .directStream = forceMediaDecision.testFlag(DirectStream) ||
                        (!forceMediaDecision.testFlag(NoDirectStream) && preferences.EnableDirectStream()),
    };
}

}  // namespace Tavu
