#include <App/Views/Players/RemoteControlStatus.h>

#include <gtest/gtest.h>

using namespace Tavu;
using TavuNet::TimelineData;
using TavuNet::TimelineState;

TEST(RemoteControlStatus, SaysHowThePlayerIsDoing) {
    RemoteControlStatus status{.player = "Den"};
    const auto tell = [&](std::optional<TimelineState> state, const QString& why = {}) {
        TimelineData timeline;
        timeline.playState = state;
        timeline.status = why;
        status.OnTimelineReceived(timeline);
        return status.Status();
    };
    EXPECT_EQ(tell({}), "Connecting…");
    EXPECT_EQ(tell(TimelineState::Playing), "Playing on Den");
    EXPECT_EQ(tell({}), "Playing on Den");
    EXPECT_EQ(tell(TimelineState::Error, "no codec"), "Error: no codec");
    EXPECT_EQ(tell(TimelineState::Stopped), "Error: no codec") << "a player stops after an error";
    EXPECT_EQ(tell(TimelineState::Paused), "Paused on Den");
    status.localStatus = "Error: it does not answer";
    EXPECT_EQ(tell(TimelineState::Stopped), "Error: it does not answer");
    status.localStatus.clear();
    EXPECT_EQ(status.Status(), "Stopped");
}
