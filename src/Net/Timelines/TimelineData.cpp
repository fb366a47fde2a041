#include "TimelineData.h"

#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TransientToken.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Model/TavuItem.h>

namespace TavuNet {

namespace {

/// Removes `checkFiles`, which makes a server look at each file of the container: right for the page that shows the
/// list, but slow for everyone who plays from it.
QString ToContainerKey(const TavuItem& item) {
    auto parameters = ParseQueryString(item.containerAddress);
    if (item.containerProperties.Find("identifier") != LibraryIdentifier || !parameters.Has("checkFiles"))
        return item.containerAddress;
    parameters.Delete("checkFiles");
    return StripQueryString(item.containerAddress) + parameters.ToString();
}

bool IsPlaying(const std::optional<TimelineData>& timeline) {
    return timeline && timeline->playState != TimelineState::Stopped;
}

}  // namespace

TimelineData TimelineData::FromItem(const std::shared_ptr<TavuItem>& item) {
    TimelineData timeline;
    if (!item) return timeline;
    timeline.item = item;
    timeline.guid = item->Get("guid");
    timeline.identifier = item->containerProperties.Get("identifier");
    timeline.ratingKey = item->Get("ratingKey");
    timeline.url = item->Get("url");
    timeline.key = item->Get("key");
    timeline.containerKey = ToContainerKey(*item);
    // Servers keep the position of every timeline. Without one, the video would begin at 0:00 the next time.
    if (item->IsVideoItem()) {
        timeline.position = GetActualViewOffset(*item).value_or(Time());
        if (const Time duration = item->Duration(); duration > Time()) timeline.duration = duration;
    }

    const auto client = item->Client();
    if (!client) return timeline;
    const auto& connection = client->Connection();
    timeline.machineIdentifier = connection.DeviceId();
    timeline.address = connection.address.host();
    timeline.port = connection.address.port(IsHttpsScheme(connection.address) ? 443 : 80);
    timeline.protocol = connection.address.scheme();
    // The user's own token is never passed on, only a transient one.
    if (IsSecure(connection) && IsTransientToken(connection.accessToken)) timeline.token = connection.accessToken;
    return timeline;
}

bool TimelineData::IsAccessible() const {
    return !token.isEmpty() || TavuServerManager::Published()->FindServer(machineIdentifier);
}

std::optional<TimelineData>& TimelineDataContainer::GetTimeline(MediaType mediaType) {
    switch (mediaType) {
        case MediaType::Video: return video;
        case MediaType::Music: return music;
        case MediaType::Photo: return photo;
        default: throw std::out_of_range("mediaType: there is no such timeline");
    }
}

const std::optional<TimelineData>& TimelineDataContainer::GetTimeline(MediaType mediaType) const {
    return const_cast<TimelineDataContainer*>(this)->GetTimeline(mediaType);
}

bool TimelineDataContainer::HasStateChanged(const TimelineDataContainer& previous) const {
    return std::ranges::any_of(SupportedMediaTypes, [&](MediaType mediaType) {
        const auto& now = GetTimeline(mediaType);
        const auto& before = previous.GetTimeline(mediaType);
        if (!now || !before) return now.has_value() != before.has_value();
        return now->playState != before->playState || now->key != before->key;
    });
}

std::optional<TimelineData> TimelineDataContainer::ToServerTimelineData() const {
    if (location == PlayerLocation::FullScreenVideo) return video;
    if (location == PlayerLocation::FullScreenPhoto) return photo;
    if (location == PlayerLocation::FullScreenMusic) return music;

    const auto* chosen = !video || IsPlaying(photo) ? &photo : &video;
    if (!*chosen || (IsPlaying(music) && (*chosen)->playState != TimelineState::Playing)) chosen = &music;
    if (!*chosen) return std::nullopt;
    TimelineData timeline;
    timeline.key = (*chosen)->key;
    timeline.identifier = (*chosen)->identifier;
    timeline.guid = (*chosen)->guid;
    timeline.ratingKey = (*chosen)->ratingKey;
    timeline.url = (*chosen)->url;
    timeline.containerKey = (*chosen)->containerKey;
    timeline.machineIdentifier = (*chosen)->machineIdentifier;
    timeline.playState = (*chosen)->playState;
    timeline.position = (*chosen)->position;
    timeline.duration = (*chosen)->duration;
    timeline.type = (*chosen)->type;
    return timeline;
}

}  // namespace TavuNet
