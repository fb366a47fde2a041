#include <Foundation/MediaDecision/StreamingBufferUnderflowDetectionLogic.h>

#include <Support/Await.h>

using namespace Tavu;
using namespace std::chrono_literals;

namespace {

struct BufferUnderflowTest : testing::Test {
    using enum PlayerState;

    void Begin(std::optional<std::chrono::milliseconds> position = {}) {
        detection = Async::Make<StreamingBufferUnderflowDetectionLogic>(position, 3s, clock);
        QObject::connect(detection.get(), &StreamingBufferUnderflowDetectionLogic::underflow,
                         [this](int count) { counts.push_back(count); });
        counts.clear();
    }
    /// The player is in this state for `time`.
    void Stay(PlayerState state, std::chrono::milliseconds time, std::chrono::milliseconds position = 1s) {
        detection->OnStatus({state, position});
        clock.Advance(time);
    }

    Async::ManualClock clock;
    std::shared_ptr<StreamingBufferUnderflowDetectionLogic> detection;
    std::vector<int> counts;
};

}  // namespace

TEST_F(BufferUnderflowTest, AddsUpTheTimeWithoutData) {
    Begin();
    Stay(Closed, 1s);
    Stay(Buffering, 9s);
    EXPECT_TRUE(counts.empty()) << "it has not played yet";
    Stay(Playing, 5s);
    Stay(Buffering, 2s);
    Stay(Playing, 5s);
    EXPECT_TRUE(counts.empty());
    Stay(Buffering, 1s);
    EXPECT_EQ(counts, std::vector{1}) << "while it still waits";
    clock.Advance(6s);
    EXPECT_EQ(counts, (std::vector{1, 2, 3}));
    Stay(Closed, 1s);
    Stay(Buffering, 9s);
    EXPECT_EQ(counts.size(), 3u);
}

TEST_F(BufferUnderflowTest, BeginsAnewWithASeek) {
    Begin(60s);
    Stay(Playing, 1s, 0s);
    Stay(Buffering, 9s, 0s);
    EXPECT_TRUE(counts.empty()) << "it looks for the place to go on";
    Stay(Playing, 1s, 60s);
    Stay(Buffering, 2s);
    Stay(SkipStarted, 0s);
    Stay(Buffering, 9s);
    Stay(SkipCompleted, 0s);
    Stay(Playing, 1s);
    Stay(Buffering, 2s);
    EXPECT_TRUE(counts.empty());
    clock.Advance(1s);
    EXPECT_EQ(counts, std::vector{1});
}
