#include <Net/Services/TaskHelper.h>
#include <Net/TavuException.h>

#include <Net/Tracing/RecordingAdapter.h>
#include <Support/Await.h>

#include <QStringList>

using namespace TavuNet;

namespace {

struct TaskHelperTest : testing::Test {
    TaskHelperTest() { TaskHelper::SetSynchronizationContext(); }

    const std::shared_ptr<RecordingAdapter> reports = RecordingAdapter::Install();
    Async::ServiceThread service{QStringLiteral("service")};
};

}  // namespace

TEST(TaskHelper, RunsEverythingInPlaceInAProcessWithoutWindow) {
    EXPECT_FALSE(TaskHelper::HasDispatcherThreadAccess());
    EXPECT_TRUE(TaskHelper::RunAsBackgroundTaskAsync([] { return 7; }).IsDone());
    EXPECT_THROW(TaskHelper::PostOnDispatcher([] {}), std::logic_error);
}

TEST_F(TaskHelperTest, BringsWorkToTheMainThreadAndItsResultBack) {
    const auto ask = [](QThread* service) -> Async::Task<int> {
        const int answer = co_await TaskHelper::RunOnDispatcherAsync([]() -> Async::Task<int> {
            co_await Async::Delay(std::chrono::milliseconds(1));
            co_return TaskHelper::HasDispatcherThreadAccess() ? 42 : 0;
        });
        co_return QThread::currentThread() == service ? answer : 0;
    };
    EXPECT_EQ(Await(Async::RunAt(service.Place(), [ask] { return ask(QThread::currentThread()); })), 42);
}

TEST_F(TaskHelperTest, NeverRunsQueuedWorkInPlace) {
    int runs = 0;
    TaskHelper::PostOnDispatcher([&] { ++runs; });
    const auto run = TaskHelper::RunOnDispatcherAsync([&] { ++runs; });
    EXPECT_EQ(runs, 0);
    Await(run);
    EXPECT_EQ(runs, 2);
}

TEST_F(TaskHelperTest, DoesNotBeginWorkThatWasGivenUp) {
    std::stop_source stop;
    bool hasRun = false;
    const auto work = [&] { hasRun = true; };
    const auto queued = TaskHelper::RunOnDispatcherAsync(work, stop.get_token());
    stop.request_stop();
    EXPECT_THROW(Await(queued), Async::OperationCanceled);
    EXPECT_THROW(Await(TaskHelper::RunAsBackgroundTaskAsync(work, stop.get_token())), Async::OperationCanceled);
    EXPECT_FALSE(hasRun);
    EXPECT_TRUE(reports->crumbs.isEmpty());
}

TEST_F(TaskHelperTest, KeepsSlowWorkOffTheMainThreadOnly) {
    const auto thread = [] { return QThread::currentThread(); };
    EXPECT_NE(Await(TaskHelper::RunAsBackgroundTaskAsync(thread)), thread());
    const auto inPlace = [thread] { return TaskHelper::RunAsBackgroundTaskAsync(thread).Get() == thread(); };
    EXPECT_TRUE(Await(Async::RunAt(service.Place(), inPlace)));
}

TEST_F(TaskHelperTest, LetsACoroutineGoOnInTheMainThread) {
    const auto move = []() -> Async::Task<bool> {
        const bool wasHere = TaskHelper::HasDispatcherThreadAccess();
        co_await TaskHelper::SwitchToDispatcher();
        co_await Async::Delay(std::chrono::milliseconds(1));
        co_return !wasHere && TaskHelper::HasDispatcherThreadAccess();
    };
    EXPECT_TRUE(Await(Async::RunAt(service.Place(), move)));

    const auto stay = []() -> Async::Task<> { co_await TaskHelper::SwitchToDispatcher(); };
    EXPECT_TRUE(stay().IsDone());
}

TEST_F(TaskHelperTest, LeavesOneBreadCrumbForAFailureAndPassesItOn) {
    const auto fail = [] { throw TavuException(QStringLiteral("No way")); };
    const auto failLater = []() -> Async::Task<> {
        co_await Async::Delay(std::chrono::milliseconds(1));
        throw TavuException(QStringLiteral("No way"));
    };
    int failures = 0;
    Async::Home::ReportFailures([&](auto) { ++failures; });

    const int line = __LINE__;
    EXPECT_THROW(Await(TaskHelper::RunOnDispatcherAsync(fail)), TavuException);
    EXPECT_THROW(Await(TaskHelper::RunOnDispatcherAsync(failLater)), TavuException);
    EXPECT_THROW(Await(TaskHelper::RunAsBackgroundTaskAsync(fail)), TavuException);
    TaskHelper::PostOnDispatcher(fail);

    EXPECT_TRUE(Eventually([&] { return failures == 1; }));
    const QString crumb = QStringLiteral("TaskHelper.%1 - Unhandled TavuException: No way (line %2)");
    EXPECT_EQ(reports->crumbs,
              QStringList({
                  crumb.arg("RunOnDispatcherAsync(action, cancellationToken)").arg(line + 1),
                  crumb.arg("RunOnDispatcherAsync(taskFactoryFunc, cancellationToken)").arg(line + 2),
                  crumb.arg("RunAsBackgroundTaskAsync(taskFactoryFunc, cancellationToken)").arg(line + 3),
                  crumb.arg("PostOnDispatcher").arg(line + 4),
              }));
}
