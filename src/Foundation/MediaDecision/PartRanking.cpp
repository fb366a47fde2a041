#include "PartRanking.h"

#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tools/ComparisonSortHelper.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log rankingLog{"DebugHelpers"};

/// "[P1 (of 2 part(s)) from M1 (#12) - 1080p]"
QString Describe(const PartDecision& decision) {
    QStringList facts;
    if (IsLocallySyncedItem(*decision.item)) facts << "synced";
    if (decision.item->IsVideoItem()) facts << decision.media->GetVideoResolution().ToBroadcastString();
    return QStringLiteral("[P%1 (of %2 part(s)) from M%3 (#%4) - %5]")
        .arg(QString::number(decision.part->PartIndex() + 1), QString::number(decision.media->Parts().size()),
             QString::number(GetMediaIndex(*decision.media) + 1), decision.media->Get("id"), facts.join(", "));
}

/// Like the function in `ComparisonSortHelper`, but logs why a part was preferred.
template <class Predicate>
std::partial_ordering PreferTrue(const PartDecision& a, const PartDecision& b, Predicate predicate,
                                 const char* phrase) {
    const auto order = ComparisonSortHelper::PreferTrue(a, b, predicate);
    if (order != 0 && TavuTrace::IsVerboseEnabled())
        rankingLog.Verbose("Part {0} {1}", Describe(order < 0 ? a : b), phrase);
    return order;
}

std::partial_ordering Logged(const PartDecision& a, const PartDecision& b, std::partial_ordering order,
                             const char* phrase) {
    const bool isDecided = order < 0 || order > 0;
    if (isDecided && TavuTrace::IsVerboseEnabled())
        rankingLog.Verbose("Part {0} {1} than part {2}", Describe(order < 0 ? a : b), phrase,
                           Describe(order < 0 ? b : a));
    return isDecided ? order : std::partial_ordering::equivalent;
}

template <class Key>
std::partial_ordering PreferHigher(const PartDecision& a, const PartDecision& b, Key key, const char* phrase) {
    return Logged(a, b, ComparisonSortHelper::PreferHigher(a, b, key), phrase);
}

auto Attribute(const char* name) {
    return [name](const PartDecision& decision) { return decision.media->Get<int>(name); };
}

bool HasVideo(const PartDecision& decision) { return decision.part->GetSelectedStreams().video != nullptr; }
bool HasAudio(const PartDecision& decision) { return decision.part->GetSelectedStreams().audio != nullptr; }
bool KeepsVideo(const PartDecision& decision) { return decision.directPlay || decision.CanRemuxVideo(); }

std::partial_ordering ComparePhotos(const PartDecision& a, const PartDecision& b) {
    const auto size = [](const PartDecision& photo) { return MediaResolution::FromWidthAndHeight(*photo.media); };
    if (const auto order = PreferHigher(a, b, size, "has higher effective resolution"); order != 0) return order;
    if (const auto order = PreferTrue(a, b, &PartDecision::directPlay, "can direct play"); order != 0) return order;
    return PreferHigher(a, b, Attribute("size"), "is a larger photo");
}

std::partial_ordering CompareTracks(const PartDecision& a, const PartDecision& b) {
    if (const auto order = PreferTrue(a, b, &PartDecision::directPlay, "can direct play"); order != 0) return order;
    if (!HasAudio(a) && !HasAudio(b)) return std::partial_ordering::equivalent;
    if (const auto order = PreferHigher(a, b, Attribute("channels"), "has more audio channels"); order != 0)
        return order;
    return PreferHigher(a, b, Attribute("bitrate"), "has a higher effective total bitrate");
}

}  // namespace

std::partial_ordering PartRanking::ComparePartDecisions(const PartDecision& a, const PartDecision& b) const {
    Invariant::Assert(a.item->Type() == b.item->Type(), "versions of one thing");
    const auto isWhereItShouldBe = [this](const PartDecision& decision) {
        return IsLocallySyncedItem(*decision.item) == isSyncedItemPreferred;
    };
    const char* synced = isSyncedItemPreferred ? "is locally synced (and that's preferred by the user)"
                                               : "is not locally synced (and that's preferred by the user)";
    if (const auto order = PreferTrue(a, b, isWhereItShouldBe, synced); order != 0) return order;

    const auto order = a.item->IsPhotoItem()   ? ComparePhotos(a, b)
                       : a.item->IsVideoItem() ? CompareVideos(a, b)
                                               : CompareTracks(a, b);
    if (order == 0 && TavuTrace::IsVerboseEnabled())
        rankingLog.Verbose("Part {0} is considered as good as part {1}", Describe(a), Describe(b));
    return order;
}

std::partial_ordering PartRanking::CompareVideos(const PartDecision& a, const PartDecision& b) const {
    if (const auto order = PreferTrue(a, b, HasVideo, "has video"); order != 0) return order;
    const auto resolution = [this](const PartDecision& decision) { return GetEffectiveResolution(decision); };
    if (HasVideo(a) && CanTranscode(connection, a.item->MediaType())) {
        // A larger picture is only better when it reaches the user unchanged.
        const auto larger = resolution(a) <=> resolution(b);
        const auto order = larger > 0 && KeepsVideo(a)   ? std::partial_ordering::less
                           : larger < 0 && KeepsVideo(b) ? std::partial_ordering::greater
                                                         : std::partial_ordering::equivalent;
        if (Logged(a, b, order, "can direct play/stream and has higher effective resolution") != 0) return order;
    }
    if (const auto order = PreferTrue(a, b, &PartDecision::directPlay, "can direct play"); order != 0) return order;
    if (const auto order = PreferTrue(a, b, &PartDecision::CanRemuxVideo, "can direct stream"); order != 0)
        return order;
    if (HasVideo(a))
        if (const auto order = PreferHigher(a, b, resolution, "has higher effective resolution"); order != 0)
            return order;
    return PreferTrue(a, b, &PartDecision::CanRemuxAudio, "can direct stream audio");
}

/// The resolution that the user gets to see: more than the chosen quality is no advantage.
MediaResolution PartRanking::GetEffectiveResolution(const PartDecision& decision) const {
    Invariant::Assert(videoQuality.has_value(), "videos have a quality");
    const MediaResolution size =
        GetResolution(*decision.media, *decision.part, decision.part->GetSelectedStreams().video.get());
    const bool isTooLarge = videoQuality && videoQuality->resolution.HasValue() && size > videoQuality->resolution;
    return isTooLarge ? videoQuality->resolution : size;
}

}  // namespace Tavu
