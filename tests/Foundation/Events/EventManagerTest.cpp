#include <Foundation/Events/EventManager.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Net/Devices/TavuPlayer.h>

#include <Support/Await.h>

using Tavu::AppLifetimeStatus;
using Tavu::EventManager;
using Tavu::ExtendedExecution;

namespace {

struct EventManagerTest : testing::Test {
    AppLifetimeStatus lifetime;
    EventManager events;
    QObject page;
};

}  // namespace

TEST_F(EventManagerTest, BringsEventsToTheThreadOfTheListener) {
    QThread* heardOn = nullptr;
    QVariant size;
    page.connect(&events, &EventManager::preferenceSet, &page, [&](const QString&, const QVariant& value) {
        heardOn = QThread::currentThread();
        size = value;
    });
    Await(Async::RunInBackground([this] { emit events.preferenceSet("SubtitleSize", 120); }));
    EXPECT_TRUE(Eventually([&] { return heardOn == QThread::currentThread(); }));
    EXPECT_EQ(size, 120);
}

TEST_F(EventManagerTest, WaitsForThoseWhoHandOverToTheNewPlayer) {
    const auto television = std::make_shared<TavuNet::TavuPlayer>("television");
    Await(events.NotifySelectedPlayerChangedAsync(nullptr, television));

    std::vector<Async::Deferral> handOvers;
    EventManager::Player selected;
    page.connect(&events, &EventManager::selectedPlayerChanged, &page,
                 [&](const auto&, const auto& player) { selected = player; });
    for (int facet = 0; facet < 2; ++facet)
        page.connect(&events, &EventManager::selectedPlayerChanged, &page,
                     [&](const auto&, const auto&, const Async::Deferral& deferral) { handOvers.push_back(deferral); });

    const auto change = events.NotifySelectedPlayerChangedAsync(nullptr, television);
    EXPECT_EQ(selected, television);
    handOvers.pop_back();
    QCoreApplication::processEvents();
    EXPECT_FALSE(change.IsDone()) << "the other still hands over";
    handOvers.pop_back();
    EXPECT_TRUE(Eventually([&] { return change.IsDone(); }));
    change.Get();
}

TEST_F(EventManagerTest, DoesNotKeepASuspensionWaiting) {
    Async::Deferral forgotten;
    page.connect(&events, &EventManager::selectedPlayerChanged, &page,
                 [&](const auto&, const auto&, const Async::Deferral& deferral) { forgotten = deferral; });

    const auto change = events.NotifySelectedPlayerChangedAsync(nullptr, nullptr);
    lifetime.OnSuspending(ExtendedExecution::Granted);
    Await(change);
    Await(events.NotifySelectedPlayerChangedAsync(nullptr, nullptr));
}
