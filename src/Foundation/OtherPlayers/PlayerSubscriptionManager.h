#pragma once

#include "RemotePlayer.h"

#include <Async/Lock.h>
#include <Async/Scope.h>
#include <Foundation/Events/EventManager.h>
#include <Net/Storage/SavedAny.h>

namespace Tavu {

struct PlayerSubscriptionState;

/// The player that this device controls, if any. Through a subscription, which is renewed every 30 seconds, that player
/// sends timelines of what it plays to our listener. It is left when it does not answer a renewal, and when another
/// device takes control of this one. `EventManager::selectedPlayerChanged` announces each change. Main thread only.
///
/// A change is complete when all deferrals of that signal are released, and the next change waits for that. So code
/// that holds a deferral must not await another change.
class PlayerSubscriptionManager : public QObject,
                                  public Async::Object,
                                  public Platform::ProcessWide<PlayerSubscriptionManager> {
    Q_OBJECT
public:
    /// Both parameters must outlive this object.
    PlayerSubscriptionManager(EventManager& events, Async::Clock& clock);

    /// Null while this device plays itself.
    RemotePlayer Player() const;

    /// Selects this player instead of the present one. Fails with a `TavuException` when it does not answer; then
    /// everything stays as it was.
    Async::Task<> SubscribeAsync(RemotePlayer player);
    Async::Task<> UnsubscribeAsync();
    /// Leaves the player, but what it plays continues there: another device controls this one now, or the user keeps
    /// what plays here.
    Async::Task<> GiveWayAsync();
    /// Leaves the player because it is unavailable, or has sent that it disconnects; `farewell` is what it has sent
    /// then.
    Async::Task<> DisconnectAsync(TavuNet::TimelineDataContainer farewell = {});
    /// Leaves the player because a command has failed. `reason` is shown to the user, who may want to continue on this
    /// device.
    Async::Task<> GiveUpAsync(const TavuNet::TavuException& failure, QString reason);
    /// Why the last player was left; empty when the user wanted that. For receivers of `selectedPlayerChanged`.
    const QString& ReasonOfLoss() const { return reasonOfLoss_; }
    /// Whether the last player still plays media of this type after it was left.
    bool ContinuesPlaying(TavuNet::MediaType type) const;

    /// Whether timelines from this player are accepted. A player that the user has just chosen may send some before it
    /// answers the subscription.
    bool ListensTo(const QString& playerId) const;
    void Receive(const QString& playerId, TavuNet::TimelineDataContainer timelines);

    // The state of the present subscription.

    /// Is stopped as soon as the player is to be left. For code that holds a deferral of its selection, which the next
    /// change waits for.
    std::stop_token SelectionToken() const {
        return subscription_ ? subscription_->selection.get_token() : std::stop_token();
    }
    /// The id of the latest subscribe command. Timelines with a lower one are outdated.
    qint64 SubscriptionCommandId() const { return subscription_ ? subscription_->commandId : 0; }
    /// The latest timelines from the player; null before the first.
    std::shared_ptr<const TavuNet::TimelineDataContainer> LastTimeline() const {
        return subscription_ ? subscription_->lastTimeline : nullptr;
    }
    /// The volumes to restore when the player is no longer muted; null without a player.
    struct Volumes {
        std::optional<double> music;
        std::optional<double> video;
    };
    Volumes* SavedVolumes() const { return subscription_ ? &subscription_->savedVolumes : nullptr; }

    // For the next start of the application, which controls the same player again.

    /// None without a player.
    std::optional<PlayerSubscriptionState> SaveState() const;
    void Restore(const PlayerSubscriptionState& state);

signals:
    void timelineReceived(const TavuNet::TimelineDataContainer& timelines);
    /// The player has not answered a renewal, and is about to be left.
    void subscriptionFailed(const std::exception_ptr& failure);

private:
    struct Subscription {
        std::shared_ptr<TavuNet::RemoteControlClient> client;
        qint64 commandId = 0;
        std::shared_ptr<const TavuNet::TimelineDataContainer> lastTimeline = {};
        Volumes savedVolumes = {};
        std::stop_source selection = {};
    };
    using SharedSubscription = std::shared_ptr<Subscription>;

    /// Whether the player gets an unsubscribe request. One that does not answer drops the subscription by itself, and
    /// the user need not wait for the request to fail.
    enum class Farewell { Sent, None };
    Async::Task<> LeaveDepartedAsync(SharedSubscription subscription);
    Async::Task<> DropAsync(SharedSubscription subscription, Farewell farewell, QString reason = {});
    Async::Task<> LeaveAsync(Farewell farewell, QString reason = {});
    Async::Task<> SendSubscribeAsync(SharedSubscription subscription);
    /// False when the player does not answer.
    Async::Task<bool> TryUnsubscribeAsync(SharedSubscription subscription);
    Async::Task<> RenewAsync(SharedSubscription subscription, std::stop_token token);
    Async::Task<> ResubscribeAsync(SharedSubscription subscription, std::stop_token token);

    EventManager& events_;
    Async::Clock& clock_;
    Async::Lock lock_;  ///< held during a change of the selected player
    SharedSubscription subscription_;
    SharedSubscription pending_;  ///< requested from a player that has not answered yet
    QString reasonOfLoss_;
    TavuNet::TimelineDataContainer farewell_;  ///< what continues on the last player
    Async::Latest renewal_{Token()};
};

/// The saved state of `PlayerSubscriptionManager`.
struct PlayerSubscriptionState {
    struct Client {
        QString playerId;
        QString controllerIdentifier;
        std::optional<TavuNet::MediaType> mediaType;
        std::chrono::milliseconds timeout{};

        void Members(TavuNet::Saved& saved);
    };

    std::optional<double> savedMusicVolume;
    std::optional<double> savedVideoVolume;
    qint64 subscriptionCommandId = 0;
    Client client;
    QByteArray lastTimeline;  ///< as XML, without a token

    void Members(TavuNet::Saved& saved);
};

}  // namespace Tavu
