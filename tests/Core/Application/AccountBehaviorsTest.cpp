#include <Core/Application/AccountBehaviors.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/LocalDatabase.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncStorage.h>

#include <Support/Await.h>

using namespace std::chrono_literals;
using namespace Tavu;

TEST(LockAfterAPause, AsksWhoeverHasAPin) {
    struct Clock : Async::Clock {
        Time Now() const override { return now; }
        Time now{};
    } clock;
    TavuNet::TavuServerManager manager;
    LockAccountWhenAppResumesAfterCoolOffPeriodApplicationBehavior behavior(manager, clock);
    const struct {
        const char* pinHash;
        bool wasLocked;
        std::chrono::milliseconds pause;
        bool isLocked;
    } cases[] = {
        {"A1", false, 5s, false}, {"A1", false, 5001ms, true},
        {"A1", true, 1s, true},   {"A1", false, -1h, true},  // somebody has set the clock back
        {"", false, 1h, false},   {"", true, 1h, true},      // locked since the start, and stays so
    };
    for (const auto& [pinHash, wasLocked, pause, isLocked] : cases) {
        manager.SetMyTavuAccount({.accessToken = "token", .id = 7, .isLocked = wasLocked, .pinHash = pinHash});
        behavior.OnSuspending();
        clock.now += pause;
        behavior.OnResuming();
        EXPECT_EQ(manager.MyTavuAccount().isLocked, isLocked) << pinHash << ' ' << pause.count();
    }
}

TEST(ReinitializeForAnotherUser, ReadsHisPlayQueues) {
    const EventManager events;
    TavuNet::TavuServerManager manager;
    const auto preferences = Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
    const auto queues = Async::Make<ApplicationPlayQueueManager>(*preferences, manager);
    int answers = 0;
    QObject::connect(queues.get(), &PlayQueueManager::playQueueChanged, queues.get(), [&] { ++answers; });
    const auto storage = Async::Make<SyncStorage>(*preferences);
    LocalDatabase database;
    const auto syncLists = Async::Make<SyncListManager>(*preferences, manager, *storage, database);
    ReinitializeSubsystemsWhenAccountChangesApplicationBehavior behavior(manager, *queues, *syncLists);

    behavior.OnInitializingProcess();
    behavior.OnCurrentUserChanged();
    EXPECT_EQ(answers, 0) << "nobody is there";
    manager.SetMyTavuAccount({.accessToken = "token", .id = 7});
    behavior.OnCurrentUserChanged();
    EXPECT_TRUE(Eventually([&] { return answers == 3; })) << "of each kind he has none";
}
