#pragma once

#include "RemotePlayer.h"

#include <Async/Lock.h>
#include <Async/Scope.h>
#include <Foundation/Events/EventManager.h>
#include <Net/Storage/SavedAny.h>

namespace Tavu {

struct PlayerSubscriptionState;

/// The player that this device controls, if any. As long as it does, that player tells our listener what it plays, for
/// which it is asked again every 30 seconds: one that does not answer is controlled no longer. Nor is it when another
/// device takes control of this one. `EventManager::selectedPlayerChanged` tells of each change. Main thread only.
///
/// A change is over when everybody who kept its deferral has let go, and the next waits for that. So whoever keeps one
/// must not wait for a change here.
class PlayerSubscriptionManager : public QObject,
                                  public Async::Object,
                                  public Platform::Announcer,
                                  public Platform::ProcessWide<PlayerSubscriptionManager> {
    Q_OBJECT
public:
    /// Both live longer.
    PlayerSubscriptionManager(EventManager& events, Async::Clock& clock);

    /// Null while this device plays itself.
    RemotePlayer Player() const;

    /// Controls this player instead of whichever was controlled. When it does not answer, this fails with a
    /// `TavuException`, and everything stays as it was.
    Async::Task<> SubscribeAsync(RemotePlayer player);
    Async::Task<> UnsubscribeAsync();
    /// The player has gone, or says that it goes, and what it says then.
    Async::Task<> DisconnectAsync(TavuNet::TimelineDataContainer farewell = {});
    /// It is of no use any more, since a command has failed. `reason` is for the user, who may want to go on here.
    Async::Task<> GiveUpAsync(const TavuNet::TavuException& failure, QString reason);
    /// Why the last player was left; empty when the user wanted that. For those who hear of it.
    const QString& ReasonOfLoss() const { return reasonOfLoss_; }
    /// The last player was left, but this still plays there.
    bool IsGoingOnThere(TavuNet::MediaType type) const;

    /// Whether this player may tell what it plays. One that the user has just chosen may do so before it answers.
    bool ListensTo(const QString& playerId) const;
    void Receive(const QString& playerId, TavuNet::TimelineDataContainer timelines);

    // What belongs to the present player, and goes with it.

    /// Stops as soon as the player is to be left, for those who keep the deferral of its selection: the change itself
    /// waits for them.
    std::stop_token SelectionToken() const {
        return subscription_ ? subscription_->selection.get_token() : std::stop_token();
    }
    /// The command with which it was last asked to tell. What it told before that is old.
    qint64 SubscriptionCommandId() const { return subscription_ ? subscription_->commandId : 0; }
    /// What it told last; null before that.
    std::shared_ptr<const TavuNet::TimelineDataContainer> LastTimeline() const {
        return subscription_ ? subscription_->lastTimeline : nullptr;
    }
    /// The volumes that come back when it is no longer muted; null without a player.
    struct Volumes {
        std::optional<double> music;
        std::optional<double> video;
    };
    Volumes* SavedVolumes() const { return subscription_ ? &subscription_->savedVolumes : nullptr; }

    // For the next start, which goes on with the same player as soon as the application is there.

    /// None without a player.
    std::optional<PlayerSubscriptionState> SaveState() const;
    void Restore(const PlayerSubscriptionState& state);

signals:
    void timelineReceived(const TavuNet::TimelineDataContainer& timelines);
    /// The player did not answer when it was asked again, and is controlled no longer in a moment.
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

    /// A player that does not answer forgets us by itself, and the user need not wait for that.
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
    Async::Lock lock_;  ///< held while another player is selected, or none
    SharedSubscription subscription_;
    SharedSubscription asked_;  ///< of a player that has not answered yet
    QString reasonOfLoss_;
    TavuNet::TimelineDataContainer farewell_;  ///< of the last player, when it said one
    Async::Latest renewal_{Token()};
};

/// What is saved of it.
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
