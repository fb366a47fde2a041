#include "MediaDecisionEngine.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TranscodeServer.h>
#include <Net/Http/Paths.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tracing/Invariant.h>

// The part of `MediaDecisionEngine` that finds the qualities in which something is played.
namespace Tavu {

using namespace TavuNet;

namespace {

using Limit = std::optional<int>;

MediaResolution GetSourceResolution(const PartDecision& decision) {
    const auto video = decision.part->GetSelectedStreams().video;
    return decision.item->IsVideoItem() && video ? GetResolution(*decision.media, *decision.part, video.get())
                                                 : MediaResolution();
}

VideoQuality LowerOf(const VideoQuality& a, const VideoQuality& b) {
    return VideoQuality::Find(a.id) > VideoQuality::Find(b.id) ? a : b;  // the table begins with the best
}

/// None without any limit.
Limit LowestOf(std::initializer_list<Limit> limits) {
    Limit lowest;
    for (const Limit& limit : limits)
        if (limit && (!lowest || *limit < *lowest)) lowest = limit;
    return lowest;
}

}  // namespace

void MediaDecisionEngine::SetDirectPlayParameters(PartDecision& decision) const {
    decision.resolution = GetSourceResolution(decision);
    if (item_->IsVideoItem()) decision.availableVideoQualities = GetAvailableVideoQualities({});
    if (!IsOnThisDevice(*item_)) SetDecisionLocalProxyInfo(decision);
}

void MediaDecisionEngine::SetTranscodeParameters(PartDecision& decision) const {
    const Limit limit = client_->Connection().maxUploadBitrate;
    const auto bitrate = decision.media->Get<Limit>("bitrate");
    if (item_->IsMusicItem())
        decision.musicBitrate = LowestOf({bitrate, limit, Preferences::Current()->MusicTranscodeBitrate()});
    Invariant::Assert(!item_->IsPhotoItem(), "photos are shown as they are");
    if (!item_->IsVideoItem()) return;

    decision.availableVideoQualities = GetAvailableVideoQualities(limit);
    decision.videoQuality = videoQuality;
    if (limit) {
        const auto allowed =
            VideoQuality::GetAvailableQualitiesAtOrBelow(GetSourceResolution(decision), bitrate, limit);
        const VideoQuality& best = allowed.empty() ? VideoQuality::Qualities().front() : allowed.front();
        decision.videoQuality = videoQuality ? LowerOf(*videoQuality, best) : best;
    }
    if (decision.videoQuality) decision.resolution = decision.videoQuality->resolution;
}

/// The server may lower the quality that we would choose ourselves, but not raise it. Its answer may name no bandwidth.
void MediaDecisionEngine::SetTranscodeParameters(PartDecision& decision,
                                                 const ServerMediaDecision& serverDecision) const {
    SetTranscodeParameters(decision);
    if (item_->IsMusicItem())
        decision.musicBitrate = LowestOf({decision.musicBitrate, serverDecision.GetAvailableBandwidth()});
    if (!item_->IsVideoItem()) return;
    const MediaResolution size = serverDecision.GetMediaResolution(*decision.part);
    if (!decision.resolution.HasValue() || (size.HasValue() && size < decision.resolution)) decision.resolution = size;
    // Without a size every quality but the very last would look too large.
    if (!decision.resolution.HasValue()) decision.resolution = GetSourceResolution(decision);
    if (const auto granted = serverDecision.GetVideoQuality(decision.resolution))
        decision.videoQuality = LowerOf(decision.videoQuality.value_or(*granted), *granted);
}

void MediaDecisionEngine::SetDecisionLocalProxyInfo(PartDecision& decision) const {
    const PropertyContainer& channel = decision.item->containerProperties;
    if (channel.Has("userAgent")) decision.EnableLocalProxy().setUserAgent = channel.Get("userAgent");
    if (channel.Has("httpCookies")) decision.EnableLocalProxy().setCookies = channel.Get("httpCookies");
    if (const QUrl site = ParseAddress(item_->Get("url")); sitesRequiringForceAcceptByteRanges.contains(site.host()))
        decision.EnableLocalProxy().forceAcceptByteRanges = true;
}

std::vector<VideoQuality> MediaDecisionEngine::GetAvailableVideoQualities(Limit maxVideoBitrate) const {
    if (!IsOnThisDevice(*item_)) {
        const auto server = ChooseServerForTranscode(*item_, client_.get(), AskedTranscoder::FullVideo);
        const auto active = server ? server->ActiveConnection() : nullptr;
        const auto media = GetHighestResolutionMedia(maxVideoBitrate);
        if (active && media && CanTranscode(*active, item_->MediaType()))
            return VideoQuality::GetAvailableQualitiesAtOrBelow(media->GetVideoResolution(),
                                                                media->Get<Limit>("bitrate"), maxVideoBitrate);
    }
    return {VideoQuality::Qualities().front()};
}

/// The best version within the limit; if there is none, the smallest.
std::shared_ptr<TavuMedia> MediaDecisionEngine::GetHighestResolutionMedia(Limit maxVideoBitrate) const {
    if (availableMedia_.empty()) return nullptr;
    Media fitting;
    std::ranges::copy_if(availableMedia_, std::back_inserter(fitting), [&](const auto& media) {
        return !maxVideoBitrate || media->template Get<int>("bitrate") <= *maxVideoBitrate;
    });
    return fitting.empty() ? *std::ranges::min_element(availableMedia_, std::less(), &TavuMedia::GetVideoResolution)
                           : *std::ranges::max_element(fitting, std::less(), &TavuMedia::GetVideoResolution);
}

}  // namespace Tavu
