#include "PlayerSubscriptionManager.h"

#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Pages/ITimelineDataGenerator.h>
#include <Foundation/Pages/PageNavigation.h>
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
/// How often a lost player is asked whether it is back, and for how long. After that, the user has forgotten it.
constexpr auto returnInterval = 5s;
constexpr auto longestAbsence = 5min;

QString NoLongerAvailable() { return PlayerSubscriptionManager::tr("The player is no longer available"); }

/// Whether this device plays something itself, which would move to a player that is selected now.
bool IsPlayingHere() {
    auto* page = PageNavigation::Current();
    auto* generator = dynamic_cast<ITimelineDataGenerator*>(page);
    if (!generator) return false;
    const auto music = generator->GetTimelineData(TimelineDataTarget::Controller).music;
    const bool isPlayer = page->IsMediaPlayerPage() && !page->IsRemoteControlPage();
    return isPlayer || (music && IsPlaying(music->playState.value_or(TimelineState::Stopped)));
}

}  // namespace

PlayerSubscriptionManager::PlayerSubscriptionManager(EventManager& events, Async::Clock& clock)
    : events_(events), clock_(clock) {
    Platform::Listen(&events, &EventManager::hasRemoteControllerChanged, this, [this](bool hasRemoteController) {
        if (hasRemoteController) LogExceptionIfFaulted(GiveWayAsync());
    });
    Platform::Listen(&events, &EventManager::playRequested, this, [this] { return_.End(); });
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
                         return_.End();
                         if (pending_) LogExceptionIfFaulted(DropAsync(pending_, Farewell::Sent, {}));
                         if (subscription_) LogExceptionIfFaulted(DropAsync(subscription_, Farewell::None, {}));
                     });
}

RemotePlayer PlayerSubscriptionManager::Player() const {
    return subscription_ ? subscription_->client->GetPlayer() : nullptr;
}

// Changes of the selected player.

Async::Task<> PlayerSubscriptionManager::SubscribeAsync(RemotePlayer player) {
    return_.End();
    auto turn = co_await lock_.Obtain();
    if (subscription_ && Player()->id == player->id) co_return;
    const SharedSubscription next = co_await RequestAsync(player);
    co_await SelectAsync(next, std::move(turn));
}

Async::Task<PlayerSubscriptionManager::SharedSubscription> PlayerSubscriptionManager::RequestAsync(
    RemotePlayer player) {
    const auto next = std::make_shared<Subscription>(CreateRemoteControlClient(player));
    pending_ = next;
    const auto answered = qScopeGuard([&] {
        if (pending_ == next) pending_.reset();
    });
    co_await SendSubscribeAsync(next);
    co_return next;
}

/// Keeps the turn of `lock_` until the change is complete.
Async::Task<> PlayerSubscriptionManager::SelectAsync(SharedSubscription next, Async::Lock::Turn) {
    const SharedSubscription previous = subscription_;
    const RemotePlayer player = next->client->GetPlayer();
    subscription_ = next;
    farewell_ = {};
    LogExceptionIfFaulted(RenewAsync(next, renewal_.Begin()));
    if (previous) LogExceptionIfFaulted(TryUnsubscribeAsync(previous));  // or it would go on sending timelines
    co_await events_.NotifySelectedPlayerChangedAsync(previous ? previous->client->GetPlayer() : nullptr, player);
    if (!next->selection.stop_requested()) emit events_.subscribedToPlayer(player);  // otherwise it is being left
}

Async::Task<> PlayerSubscriptionManager::UnsubscribeAsync() {
    return_.End();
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
    if (subscription_ != subscription || !Player()->IsUnavailable()) co_return;
    co_await DisconnectAsync();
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

// The return of a player that was lost.

/// Call this before the player is left.
void PlayerSubscriptionManager::WaitForReturn() {
    if (const RemotePlayer player = Player()) LogExceptionIfFaulted(RegainAsync(player->id, return_.Begin()));
}

Async::Task<> PlayerSubscriptionManager::RegainAsync(QString playerId, std::stop_token token) {
    const auto end = clock_.Uptime() + longestAbsence;
    while (clock_.Uptime() < end) {
        co_await clock_.DelayAsync(returnInterval, token);
        if (subscription_) co_return;
        const RemotePlayer player = TavuServerManager::Current()->FindPlayer(playerId);
        if (!player || AppLifetimeStatus::Current()->IsSuspending() || IsPlayingHere()) continue;
        if (!player->IsAvailable() &&
            !co_await player->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, token))
            continue;
        try {
            const SharedSubscription next = co_await RequestAsync(player);
            next->hasReturned = true;
            emit playerReturned();
            auto turn = co_await lock_.Obtain(token);
            if (!subscription_ && !IsPlayingHere()) LogExceptionIfFaulted(SelectAsync(next, std::move(turn)));
            else if (!ListensTo(playerId)) co_await TryUnsubscribeAsync(next);
            co_return;
        } catch (const TavuException&) {  // already logged
        }
    }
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
        const auto* answer = dynamic_cast<const TavuHttpException*>(&failure);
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
