#include <Async/Cancellation.h>
#include <Net/Tools/AsyncCompositeDisposable.h>

#include <Support/Await.h>

#include <QStringList>

TEST(AsyncCompositeDisposable, TakesDownInOrderAndStopsAtAFailure) {
    const auto playback = Async::Make<TavuNet::AsyncCompositeDisposable>();
    QStringList done;
    const auto stop = [](QStringList* done) -> Async::Task<> {
        co_await Async::Delay(std::chrono::milliseconds(1));
        *done << "stopped";
        throw std::runtime_error("the server is gone");
    };
    playback->Add([&] { done << "subtitles off"; });
    playback->Add([&, stop] { return stop(&done); });
    const auto timer = playback->Add([&] { done << "timer off"; });
    playback->Add([&] { done << "display may sleep"; });

    EXPECT_THROW(Await(playback->ClearAsync()), std::runtime_error);
    EXPECT_EQ(done, QStringList({"subtitles off", "stopped"}));

    EXPECT_TRUE(playback->Remove(timer));
    EXPECT_FALSE(playback->Remove(timer));
    Await(playback->ClearAsync());
    EXPECT_EQ(done, QStringList({"subtitles off", "stopped", "display may sleep"}));
}
