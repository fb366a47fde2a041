#include "ControllerSubscriptions.h"

#include <Foundation/Events/EventManager.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Http/TavuHeaders.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;

namespace {

/// Whether both lead to the same host and port. `known` may have the device's secure host name, which stands for its IP
/// address.
bool LeadsTo(const QUrl& known, const QUrl& address) {
    const QString host = IsSecureTavuDirectHost(known) ? ConvertTavuDirectHostToFallbackHost(known) : known.host();
    return host == address.host() && known.port() == address.port();
}

}  // namespace

TavuHttpAnswer ToAnswer(const TimelineDataContainer& timelines, TimelineDataContainer::XmlOptions options) {
    TavuHttpAnswer answer(200, timelines.ToXml(options));
    answer.headers.Add(TavuHeaders::XTavuClientIdentifier, TavuDefaultHttpHeaders::Current().clientIdentifier.toUtf8());
    return answer;
}

TavuClient::Pointer ControllerSubscription::GetClient(std::chrono::milliseconds timeout) const {
    if (address.isEmpty()) return nullptr;
    // The known connection may be outdated: the controller was restarted, or is in another network.
    const auto player = TavuClient::FromPlayer(id, timeout);
    if (player && player->IsAvailable() && LeadsTo(player->Address(), address)) return player;
    return std::make_shared<TavuClient>(std::make_shared<TavuConnection>(address), timeout);
}

void ControllerSubscription::AnswerPolls(TimelineDataContainer timelines, bool includeMetadata) {
    timelines.commandId = commandId;
    // The answers must not contain tokens, since our listener does not encrypt them.
    for (const auto& poll : std::exchange(polls, {}))
        poll.Set(ToAnswer(timelines, {.includeMetadata = includeMetadata}));
}

ControllerSubscriptions::Subscription ControllerSubscriptions::Subscribe(const QString& id, const QString& name) {
    Subscription subscription = Find(id);
    const bool isNew = !subscription;
    if (isNew) {
        if (subscriptions_.size() == Maximum)
            Unsubscribe(std::ranges::min_element(subscriptions_, {}, [](const auto& entry) {
                            return entry.second->renewedAt;
                        })->first);
        subscription = std::make_shared<ControllerSubscription>();
        subscription->id = id;
        subscription->name = name.left(100);  // any device can send a name, which the user then reads
        subscriptions_.emplace(id, subscription);
    }
    subscription->renewedAt = clock_.Uptime();
    if (!isNew) return subscription;

    emit events_.remoteControllerAdded(subscription->name);
    if (subscriptions_.size() > 1) return subscription;
    LogExceptionIfFaulted(RemoveSilentOnesAsync(expiry_.Begin()));
    emit events_.hasRemoteControllerChanged(true);
    return subscription;
}

bool ControllerSubscriptions::Unsubscribe(const QString& id) {
    auto entry = subscriptions_.extract(id);
    if (!entry) return false;
    auto& subscription = *entry.mapped();
    subscription.AnswerPolls({.disconnected = true});
    emit events_.remoteControllerRemoved(subscription.name);
    if (IsEmpty()) OnEmpty();
    return true;
}

std::vector<ControllerSubscriptions::Subscription> ControllerSubscriptions::Clear() {
    const auto all = All();
    if (all.empty()) return all;
    subscriptions_.clear();
    emit events_.allRemoteControllersRemoved();
    OnEmpty();
    return all;
}

void ControllerSubscriptions::OnEmpty() {
    expiry_.End();
    emit events_.hasRemoteControllerChanged(false);
}

std::vector<ControllerSubscriptions::Subscription> ControllerSubscriptions::All() const {
    std::vector<Subscription> all;
    for (const auto& [id, subscription] : subscriptions_) all.push_back(subscription);
    return all;
}

ControllerSubscriptions::Subscription ControllerSubscriptions::Find(const QString& id) const {
    const auto found = subscriptions_.find(id);
    return found == subscriptions_.end() ? nullptr : found->second;
}

Async::Task<> ControllerSubscriptions::RemoveSilentOnesAsync(std::stop_token token) {
    while (true) {
        co_await clock_.DelayAsync(std::chrono::seconds(5), token);
        for (const auto& subscription : All())
            if (clock_.Uptime() - subscription->renewedAt > LongestSilence) Unsubscribe(subscription->id);
    }
}

}  // namespace Tavu
