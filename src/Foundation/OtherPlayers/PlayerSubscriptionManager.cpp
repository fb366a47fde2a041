#include "PlayerSubscriptionManager.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Requests/Timeouts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log managerLog{"PlayerSubscriptionManager"};

/// Players drop a subscription that was not renewed for 90 seconds.
constexpr auto renewalTime = 30s;
constexpr auto farewellTime = 1s;

QString NoLongerAvailable() { return PlayerSubscriptionManager::tr("The player is no longer available"); }

}  // namespace

PlayerSubscriptionManager::PlayerSubscriptionManager(EventManager& events, Async::Clock& clock)
    : events_(events), clock_(clock) {
    Platform::Listen(&events, &EventManager::hasRemoteControllerChanged, this, [this](bool hasRemoteController) {
        if (hasRemoteController) LogExceptionIfFaulted(GiveWayAsync());
    });
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::activeConnectionStateChanged, this,
                     [this](const auto& device) {
                         // Ask for the present state: a player with a new address was unavailable for a moment.
                         if (device == Player() && device->IsUnavailable())
                             LogExceptionIfFaulted(LeaveDepartedAsync(subscription_));
                     });
    // The player is told before its address leaves with the user.
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::userLeaving, this, [this] {
        if (subscription_) LogExceptionIfFaulted(TryUnsubscribeAsync(subscription_));
    });
    // The next user must neither see nor control the player that the previous one has chosen.
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::myTavuAccountChanged, this,
                     [this](AccountChange change) {
                         if (!IsAnotherUser(change)) return;
                         if (pending_) LogExceptionIfFaulted(DropAsync(pending_, Farewell::Sent, {}));
                         if (subscription_) LogExceptionIfFaulted(DropAsync(subscription_, Farewell::None, {}));
                     });
}

RemotePlayer PlayerSubscriptionManager::Player() const {
    return subscription_ ? subscription_->client->GetPlayer() : nullptr;
}

// Changes of the selected player.

Async::Task<> PlayerSubscriptionManager::SubscribeAsync(RemotePlayer player) {
    const auto turn = co_await lock_.Obtain();
    const SharedSubscription previous = subscription_;
    if (previous && previous->client->GetPlayer()->id == player->id) co_return;

    const auto next = std::make_shared<Subscription>(CreateRemoteControlClient(player));
    {
        pending_ = next;
        const auto answered = qScopeGuard([this] { pending_.reset(); });
        co_await SendSubscribeAsync(next);
    }
    subscription_ = next;
    farewell_ = {};
    LogExceptionIfFaulted(RenewAsync(next, renewal_.Begin()));
    if (previous) LogExceptionIfFaulted(TryUnsubscribeAsync(previous));  // or it would go on sending timelines
    co_await events_.NotifySelectedPlayerChangedAsync(previous ? previous->client->GetPlayer() : nullptr, player);
    if (!next->selection.stop_requested()) emit events_.subscribedToPlayer(player);  // otherwise it is being left
}

Async::Task<> PlayerSubscriptionManager::UnsubscribeAsync() {
    if (subscription_) subscription_->selection.request_stop();
    const auto turn = co_await lock_.Obtain();
    co_await LeaveAsync(Farewell::Sent);
}

Async::Task<> PlayerSubscriptionManager::GiveWayAsync() {
    if (const auto last = LastTimeline()) farewell_ = *last;
    for (const MediaType type : TimelineDataContainer::SupportedMediaTypes)
        if (auto& timeline = farewell_.GetTimeline(type))
            timeline->continuing = timeline->playState.value_or(TimelineState::Stopped) != TimelineState::Stopped;
    return UnsubscribeAsync();
}

Async::Task<> PlayerSubscriptionManager::DisconnectAsync(TimelineDataContainer farewell) {
    farewell_ = std::move(farewell);
    return DropAsync(subscription_, Farewell::None, NoLongerAvailable());
}

/// Waits a second before it disconnects: a player that closes also sends which media go on playing there, and that may
/// arrive a little after it has become unavailable.
Async::Task<> PlayerSubscriptionManager::LeaveDepartedAsync(SharedSubscription subscription) {
    co_await clock_.DelayAsync(farewellTime, Token());
    if (subscription_ == subscription && Player()->IsUnavailable()) co_await DisconnectAsync();
}

bool PlayerSubscriptionManager::ContinuesPlaying(MediaType type) const {
    const auto& timeline = farewell_.GetTimeline(type);
    return timeline && timeline->continuing.value_or(false);
}

Async::Task<> PlayerSubscriptionManager::GiveUpAsync(const TavuException& failure, QString reason) {
    const bool hasAnswered = dynamic_cast<const TavuHttpException*>(&failure) != nullptr;
    return DropAsync(subscription_, hasAnswered ? Farewell::Sent : Farewell::None, GetRefusalText(failure, reason));
}

/// Leaves the player of `subscription`, unless the user has chosen another one by the time that the lock is free.
Async::Task<> PlayerSubscriptionManager::DropAsync(SharedSubscription subscription, Farewell farewell, QString reason) {
    if (subscription) subscription->selection.request_stop();
    const auto turn = co_await lock_.Obtain();
    if (subscription_ == subscription) co_await LeaveAsync(farewell, std::move(reason));
}

/// The caller must hold `lock_`.
Async::Task<> PlayerSubscriptionManager::LeaveAsync(Farewell farewell, QString reason) {
    const RemotePlayer player = Player();
    if (!player) co_return;
    managerLog.Debug("Notifying that user unselected player '{0}'...", player->name);
    renewal_.End();
    if (farewell == Farewell::Sent && co_await TryUnsubscribeAsync(subscription_) && reason.isEmpty())
        emit events_.unsubscribedFromPlayer(player);
    subscription_.reset();
    reasonOfLoss_ = std::move(reason);
    co_await events_.NotifySelectedPlayerChangedAsync(player, nullptr);
}

// Requests to the player.

Async::Task<> PlayerSubscriptionManager::SendSubscribeAsync(SharedSubscription subscription) {
    try {
        const auto port = SelfServerPort();
        if (!port) throw TavuException("HTTP listener is not open");
        subscription->commandId = subscription->client->GetNextCommandId();
        co_await subscription->client->SubscribeAsync(*port, subscription->commandId);
    } catch (const TavuException&) {
        managerLog.Failed("subscribing to player {0}'s timeline", subscription->client->GetPlayer()->name);
        throw;
    }
}

Async::Task<bool> PlayerSubscriptionManager::TryUnsubscribeAsync(SharedSubscription subscription) {
    const RemotePlayer player = subscription->client->GetPlayer();
    managerLog.Debug("Unsubscribing from player '{0}'...", player->name);
    try {
        co_await subscription->client->UnsubscribeAsync();
        co_return true;
    } catch (const TavuException&) {
        managerLog.Failed("unsubscribing from player {0}", player->name);
    }
    co_return false;
}

// Renewal of the subscription.

Async::Task<> PlayerSubscriptionManager::RenewAsync(SharedSubscription subscription, std::stop_token token) {
    const std::stop_callback end(Token(), [subscription] { subscription->selection.request_stop(); });
    for (;;) {
        co_await clock_.DelayAsync(renewalTime, token);
        LogExceptionIfFaulted(ResubscribeAsync(subscription, token));
    }
}

/// Does not take the lock, which is held while playback is handed over: the subscription must not expire meanwhile.
/// `token` is stopped with the subscription, so a late answer does not affect the next one.
Async::Task<> PlayerSubscriptionManager::ResubscribeAsync(SharedSubscription subscription, std::stop_token) {
    try {
        co_await SendSubscribeAsync(subscription);
    } catch (const TavuException& failure) {
        managerLog.Warning("Unsubscribing from player {0} because subscribe failed with {1}",
                           subscription->client->GetPlayer()->name, GetTypesAndMessage());
        emit subscriptionFailed(std::current_exception());
        LogExceptionIfFaulted(GiveUpAsync(failure, NoLongerAvailable()));
    }
}

bool PlayerSubscriptionManager::ListensTo(const QString& playerId) const {
    const auto isFrom = [&](const auto& subscription) {
        return subscription && subscription->client->GetPlayer()->id == playerId;
    };
    return isFrom(subscription_) || isFrom(pending_);
}

void PlayerSubscriptionManager::Receive(const QString& playerId, TimelineDataContainer timelines) {
    if (!ListensTo(playerId)) return;
    const auto received = std::make_shared<const TimelineDataContainer>(std::move(timelines));
    if (!subscription_ || Player()->id != playerId) {
        pending_->lastTimeline = received;
        return;
    }
    subscription_->lastTimeline = received;
    emit timelineReceived(*received);
}

// State for the next start.

std::optional<PlayerSubscriptionState> PlayerSubscriptionManager::SaveState() const {
    if (!subscription_) return std::nullopt;
    return PlayerSubscriptionState{
        .savedMusicVolume = subscription_->savedVolumes.music,
        .savedVideoVolume = subscription_->savedVolumes.video,
        .subscriptionCommandId = subscription_->commandId,
        .client = {.playerId = Player()->id,
                   .controllerIdentifier = Preferences::Current()->DeviceUuid(),
                   .timeout = Timeouts::SendRemoteControlCommand},
        .lastTimeline = subscription_->lastTimeline ? subscription_->lastTimeline->ToXml({}) : QByteArray()};
}

void PlayerSubscriptionManager::Restore(const PlayerSubscriptionState& state) {
    const RemotePlayer player = TavuServerManager::Current()->FindPlayer(state.client.playerId);
    if (!player) return;
    subscription_ = std::make_shared<Subscription>(CreateRemoteControlClient(player), state.subscriptionCommandId);
    subscription_->savedVolumes = {state.savedMusicVolume, state.savedVideoVolume};
    try {
        if (!state.lastTimeline.isEmpty())
            subscription_->lastTimeline =
                std::make_shared<const TimelineDataContainer>(TimelineDataContainer::FromXml(state.lastTimeline));
    } catch (const std::exception&) {  // the player sends a newer one soon
    }
    Platform::Listen(&events_, &EventManager::applicationLaunched, this, [this, restored = subscription_] {
        if (subscription_ != restored) return;
        const auto token = renewal_.Begin();
        LogExceptionIfFaulted(ResubscribeAsync(restored, token));
        LogExceptionIfFaulted(RenewAsync(restored, token));
    });
}

void PlayerSubscriptionState::Client::Members(Saved& saved) {
    saved("PlayerId", playerId);
    saved("controllerIdentifier", controllerIdentifier);
    saved("mediaType", mediaType);
    saved("timeout", timeout);
}

void PlayerSubscriptionState::Members(Saved& saved) {
    saved("SavedMusicVolume", savedMusicVolume);
    saved("SavedVideoVolume", savedVideoVolume);
    saved("SubscriptionCommandId", subscriptionCommandId);
    saved("client", client);
    saved("lastTimeline", lastTimeline);
}

}  // namespace Tavu
