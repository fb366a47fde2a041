#include "TimelineMatching.h"

#include "PlayerSubscriptionManager.h"

#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Http/Paths.h>
#include <Net/Tracing/Invariant.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto checkFiles = "checkFiles";

bool HasConnectionTo(const TavuPlayer& player, const TavuConnection& server) {
    return std::ranges::any_of(player.Connections(),
                               [&](const auto& connection) { return IsSameHostAs(*connection, server); });
}

/// Whether `host`, as the controlled player sees it, is where `connection` leads.
bool IsSameConnection(const QString& host, int port, const TavuConnection& connection) {
    const QUrl& address = connection.address;
    if (port != address.port(IsHttpsScheme(address) ? 443 : 80)) return false;
    if (host == "127.0.0.1" || host.compare("localhost", Qt::CaseInsensitive) == 0) {
        const auto* players = PlayerSubscriptionManager::Current();
        const auto player = players ? players->Player() : nullptr;
        return player && HasConnectionTo(*player, connection);
    }
    return IsSelfServer(address) ? IsLocalhost(host) : host == address.host();
}

/// The version of `item` that the player plays, if it has named a part of it.
std::shared_ptr<TavuMedia> GetMediaInParts(const TavuItem& item, const TimelineData& timeline) {
    const auto version = std::size_t(timeline.mediaIndex.value_or(0));
    return timeline.partIndex && version < item.Media().size() ? item.Media()[version] : nullptr;
}

QString ToComparableKey(const QString& key) { return UnescapeDataString(ToRelativeUri(key)); }

}  // namespace

QString ContainerKeyOf(const TimelineData& timeline) {
    return timeline.containerKey.isEmpty() ? timeline.key : timeline.containerKey;
}

bool IsSameItem(const TimelineData& timeline, const TavuItem& item) {
    const auto client = TavuClient::FromItem(item);
    if (!client) return false;
    if (timeline.machineIdentifier.isEmpty()) {
        if (!timeline.port || !IsSameConnection(timeline.address, *timeline.port, client->Connection())) return false;
    } else {
        const QString& deviceId = client->DeviceId();
        const bool isSameServer = !deviceId.isEmpty()       ? timeline.machineIdentifier == deviceId
                                  : timeline.IsAccessible() ? timeline.machineIdentifier == "node"
                                                            : true;
        if (!isSameServer) return false;
    }
    const QString key = ToComparableKey(item.Get("key"));
    return !key.isEmpty() && key == ToComparableKey(timeline.key);
}

PlayQueue::Item FindEntry(const PlayQueue& queue, const TimelineData& timeline) {
    if (timeline.playQueueId && timeline.playQueueId != queue.Id()) return nullptr;  // the former queue still plays
    PlayQueue::Item found;
    for (const auto& entry : queue.GetContainer()->Children()) {
        if (entry->Get("key") != timeline.key) continue;
        if (!timeline.playQueueItemId || entry->PlayQueueItemId() == timeline.playQueueItemId) return entry;
        if (!found) found = entry;
    }
    return found;
}

std::optional<TimelineData::Time> GetPositionInItem(const TavuItem& item, const TimelineData& timeline) {
    const auto media = GetMediaInParts(item, timeline);
    if (!timeline.position || !media) return timeline.position;
    return media->GetPosition({*timeline.partIndex, *timeline.position});
}

std::optional<TavuMedia::PartPosition> GetPlaceInParts(const TavuItem& item, const TimelineData& timeline,
                                                       TimelineData::Time position) {
    const auto media = GetMediaInParts(item, timeline);
    return media ? media->GetPartIndexAndInitialPosition(position) : std::nullopt;
}

bool IsSameContainer(const QString& containerKey, const QString& otherKey, ContainerSource source) {
    if (containerKey == otherKey) return true;
    if (containerKey.isEmpty() || otherKey.isEmpty()) return false;
    if (PathParser(containerKey).IsPlayQueuePath()) return StripQueryString(containerKey) == StripQueryString(otherKey);
    if (source != ContainerSource::Library) return false;
    const auto withoutCheck = [](const QString& key) {
        auto parameters = ParseQueryString(key);
        parameters.Delete(checkFiles);
        return StripQueryString(key) + parameters.ToString();
    };
    return withoutCheck(containerKey) == withoutCheck(otherKey);
}

bool IsInSameContainer(const TimelineData& timeline, const PlayQueue* queue, const TavuItem& item) {
    const bool isAccessible = timeline.IsAccessible();
    Invariant::Assert(isAccessible, "the player plays something that this device can reach");
    if (!isAccessible) return RepresentsSyntheticPlayQueue(timeline, queue);
    return IsSameContainer(timeline.containerKey, queue ? queue->OriginatingContainerAddress() : item.containerAddress,
                           item.IsLibraryItem() ? ContainerSource::Library : ContainerSource::Other);
}

bool RepresentsSyntheticPlayQueue(const TimelineData& timeline, const PlayQueue* queue) {
    Invariant::Assert(!timeline.IsAccessible(), "only the player can reach what it plays");
    if (!queue) return timeline.containerKey.isEmpty();
    if (!queue->IsSynthetic()) return false;
    if (timeline.playQueueVersion && queue->Version() != timeline.playQueueVersion) return false;
    const auto item = queue->SelectedItem();
    return queue->OriginatingContainerAddress() == StripQueryString(ContainerKeyOf(timeline)) && item &&
           item->Get("key") == timeline.key;
}

void SetPlayQueueData(TimelineData& timeline, const PlayQueue& queue) {
    timeline.containerKey = queue.OriginatingContainerAddress();
    if (queue.IsLocal()) return;
    timeline.playQueueId = queue.Id();
    timeline.playQueueItemId = queue.SelectedItemId();
    timeline.playQueueVersion = queue.Version();
}

}  // namespace Tavu
