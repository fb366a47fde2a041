#include <Core/Application/MetricsSession.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Metrics/MetricsTest.h>
#include <Foundation/Preferences/Preferences.h>

using namespace Tavu;
using namespace std::chrono_literals;
using Platform::PreviousExecutionState;

TEST_F(MetricsTest, ReportASessionOnceItIsOver) {
    const EventManager events;
    const auto preferences = Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
    Await(preferences->InitializeAsync());
    std::optional<MetricsSessionApplicationBehavior> run;
    const auto start = [&](PreviousExecutionState previous, bool isLink = false) {
        run.emplace(*preferences, manager, previous, isLink, clock);
        run->OnInitializingProcess();
    };

    start(PreviousExecutionState::ClosedByUser, true);
    EXPECT_EQ(Told(), "") << "a link is no start of a session";
    start(PreviousExecutionState::ClosedByUser);
    EXPECT_EQ(Told(), "client:start");
    preferences->MetricsGlobalSessionPlaybackCount.Set(3);
    preferences->MetricsGlobalSessionPlaybackTime.Set(90'500ms);
    clock.Advance(30min);
    run->OnSuspending();
    clock.Advance(59min);
    run->OnResuming();
    EXPECT_EQ(Told(), "");
    clock.Advance(1min);
    run->OnResuming();
    run->OnResuming();
    EXPECT_EQ(Told(), R"(client:shutdown {"sessionLength": 5400,"playbackCount": 3,"playbackTime": 90})");

    run->OnSuspending();
    clock.Advance(1h);
    start(PreviousExecutionState::Terminated);
    EXPECT_EQ(Told(), R"(client:shutdown {"sessionLength": 9000,"playbackCount": 0,"playbackTime": 0})")
        << "who was interrupted goes on with his session";
    run->OnSuspending();
    clock.Advance(1h);
    start(PreviousExecutionState::ClosedByUser);
    EXPECT_EQ(Told(), R"(client:shutdown {"sessionLength": 12600,"playbackCount": 0,"playbackTime": 0}
client:start)");

    client->SetEnabled(false);
    start(PreviousExecutionState::ClosedByUser);
    client->SetEnabled(true);
    run->OnSuspending();
    clock.Advance(1h);
    run->OnResuming();
    EXPECT_EQ(Told(), "") << "nobody was to know when that began";
}
