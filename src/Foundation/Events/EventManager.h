#pragma once

#include <Async/Completion.h>
#include <Platform/Process/ProcessWide.h>

#include <QObject>
#include <QVariant>

namespace TavuNet {
class TavuItem;
class TavuPlayer;
enum class TavuStreamType;
}  // namespace TavuNet

namespace Tavu {

/// Announces events between parts of the system that do not know each other. Events are not stored: a listener receives
/// those that are raised after it has connected.
///
///     auto* events = EventManager::Current();
///     emit events->itemRated(item, 7.5);
///
///     Platform::Listen(EventManager::Current(), &EventManager::itemRated, this, &HomePageDataSource::OnItemRated);
///
/// A listener is called on the thread of its context object (`this`), and no longer once that is destroyed. Players and
/// items belong to the main thread, so their events are raised there; all others may be raised on any thread.
class EventManager : public QObject, public Platform::ProcessWide<EventManager> {
    Q_OBJECT
public:
    using Item = std::shared_ptr<const TavuNet::TavuItem>;
    using Player = std::shared_ptr<TavuNet::TavuPlayer>;

    EventManager();

    /// Raises `selectedPlayerChanged`. Ends when every listener that kept its deferral has released it, at the latest
    /// when the application is suspended or ends.
    Async::Task<> NotifySelectedPlayerChangedAsync(Player oldPlayer, Player newPlayer);

signals:
    /// The value of a preference has changed: it was set or reset, here or in another process, or another user signed
    /// in.
    void preferenceChanged(const QString& name);
    /// A preference was set in this process, for which `preferenceChanged` was raised before. The value is invalid when
    /// the preference was reset.
    void preferenceSet(const QString& name, const QVariant& value);

    void applicationLaunched();
    /// The user has chosen something to play here or on the selected player. It may have yet to be loaded.
    void playRequested();

    // What the user did with an item.
    void itemDeleted(const Item& item);
    void itemQueued(const Item& item);  ///< added to the list of what to watch later
    void itemRated(const Item& item, std::optional<double> newRating);
    void itemViewed(const Item& item, std::chrono::milliseconds offset);  ///< playback stopped at `offset`
    void itemWatched(const Item& item, int viewCount);                    ///< 0 when the item was marked as unwatched
    void itemStreamChanged(const Item& item, TavuNet::TavuStreamType streamType, int streamId, bool isAccepted);
    void channelInstalled(const Item& channel);
    void channelUninstalled(const Item& channel);
    void channelAccessed(const Item& channel);
    void playlistCreated();  ///< or deleted

    // The player that this device controls; null when this device plays itself.
    /// A listener that has to hand over what is playing keeps the deferral until that is done. All others leave the
    /// parameter out.
    void selectedPlayerChanged(const Player& oldPlayer, const Player& newPlayer, Async::Deferral deferral,
                               QPrivateSignal);
    /// Playback on this device has been handed over to the player.
    void subscribedToPlayer(const Player& player);
    void unsubscribedFromPlayer(const Player& player);

    // The devices that control this one, by name.
    void remoteControllerAdded(const QString& name);
    void remoteControllerRemoved(const QString& name);
    void allRemoteControllersRemoved();
    void hasRemoteControllerChanged(bool hasRemoteController);

    /// A question, a message or another popup has opened over the pages, and stays until somebody at this device closes
    /// it.
    void userAsked();
};

}  // namespace Tavu
