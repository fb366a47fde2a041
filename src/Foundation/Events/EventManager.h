#pragma once

#include <Async/Completion.h>
#include <Platform/Desktop/Announcer.h>
#include <Platform/Process/ProcessWide.h>

#include <QObject>
#include <QVariant>

namespace TavuNet {
class TavuItem;
class TavuPlayer;
enum class TavuStreamType;
}  // namespace TavuNet

namespace Tavu {

/// Where parts of the system that do not know each other tell what happened. Nothing is kept: who connects hears what
/// comes from then on.
///
///     emit EventManager::Current()->itemRated(item, 7.5);
///
///     connect(EventManager::Current(), &EventManager::itemRated, this, &HomePageDataSource::OnItemRated);
///
/// A listener is called on the thread of its context object (`this`), and no more once that is gone. Players and items
/// belong to the main thread, so their events are raised there; all others may come from any thread.
class EventManager : public QObject, public Platform::Announcer, public Platform::ProcessWide<EventManager> {
    Q_OBJECT
public:
    using Item = std::shared_ptr<const TavuNet::TavuItem>;
    using Player = std::shared_ptr<TavuNet::TavuPlayer>;

    EventManager();

    /// Raises `selectedPlayerChanged`. Ends when every listener that kept its deferral has let go of it, at the latest
    /// when the application is suspended or ends.
    Async::Task<> NotifySelectedPlayerChangedAsync(Player oldPlayer, Player newPlayer);

signals:
    /// Another value counts now: the preference was set or reset, here or in another process, or another user came.
    void preferenceChanged(const QString& name);
    /// Somebody set the preference in this process, which `preferenceChanged` has told already. The value is invalid
    /// when the preference was reset.
    void preferenceSet(const QString& name, const QVariant& value);

    void applicationLaunched();

    // What the user did with an item.
    void itemDeleted(const Item& item);
    void itemQueued(const Item& item);  ///< to watch it later
    void itemRated(const Item& item, std::optional<double> newRating);
    void itemViewed(const Item& item, std::chrono::milliseconds offset);  ///< playing stopped there
    void itemWatched(const Item& item, int viewCount);                    ///< 0: not any more
    void itemStreamChanged(const Item& item, TavuNet::TavuStreamType streamType, int streamId, bool isAccepted);
    void channelInstalled(const Item& channel);
    void channelUninstalled(const Item& channel);
    void channelAccessed(const Item& channel);
    void playlistCreated();  ///< or deleted

    // The signed-in account.
    void myTavuSignIn(bool isUserInteraction);  ///< not so when the start brings back the account of the last run
    void myTavuSignOut();
    void myTavuAccountSwitched();  ///< to another user of the home
    void myTavuAccountUnlocked();
    void myTavuAccountChanged();     ///< its details
    void myTavuUnauthorizedError();  ///< the account service refused the token
    void anyMyTavuAccountEvent();    ///< comes with each of these

    // The player that this device controls; null when it plays itself.
    /// Who has to hand over what is playing keeps the deferral until that is done. All others leave the parameter out.
    void selectedPlayerChanged(const Player& oldPlayer, const Player& newPlayer, Async::Deferral deferral,
                               QPrivateSignal);
    /// What played here has moved there by now.
    void subscribedToPlayer(const Player& player);
    void unsubscribedFromPlayer(const Player& player);

    // Others that control this device, by their names.
    void remoteControllerAdded(const QString& name);
    void remoteControllerRemoved(const QString& name);
    void allRemoteControllersRemoved();
    void hasRemoteControllerChanged(bool hasRemoteController);
};

}  // namespace Tavu
