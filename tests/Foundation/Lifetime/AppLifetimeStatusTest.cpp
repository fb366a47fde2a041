#include <Foundation/Lifetime/AppLifetimeStatus.h>

#include <gtest/gtest.h>

using Tavu::AppLifetimeStatus;
using Tavu::ExtendedExecution;

TEST(AppLifetimeStatus, LetsUploadsEndBeforeItSuspends) {
    AppLifetimeStatus status;
    const auto browsing = status.CancellationToken();
    const auto upload = status.ExtendedExecutionCancellationToken();

    status.OnSuspending(ExtendedExecution::Granted);
    EXPECT_TRUE(browsing.stop_requested());
    EXPECT_FALSE(upload.stop_requested());
    EXPECT_TRUE(status.IsSuspending());
    EXPECT_FALSE(status.IsSuspendingAndNotInExtendedExecution());

    status.OnSuspendingAfterExtendedExecution();
    EXPECT_TRUE(upload.stop_requested());
    EXPECT_TRUE(status.IsSuspendingAndNotInExtendedExecution());
}

TEST(AppLifetimeStatus, BeginsAnewWhenItResumes) {
    AppLifetimeStatus status;
    const auto before = status.ExtendedExecutionCancellationToken();
    status.OnSuspending(ExtendedExecution::Denied);
    EXPECT_TRUE(before.stop_requested());

    status.OnResuming();
    EXPECT_FALSE(status.IsSuspending());
    EXPECT_FALSE(status.IsSuspendingAndNotInExtendedExecution());
    EXPECT_FALSE(status.ExtendedExecutionCancellationToken().stop_requested());
    EXPECT_TRUE(before.stop_requested());

    const auto unsuspended = status.CancellationToken();
    status.OnResuming();
    EXPECT_TRUE(unsuspended.stop_requested()) << "nobody waits for it any more";
}

TEST(AppLifetimeStatus, EndsWithTheBackgroundTask) {
    for (const auto& end : std::initializer_list<std::function<void(AppLifetimeStatus&)>>{
             [](auto& status) { status.OnTaskCanceled("camera upload", "SystemPolicy"); },
             [](auto& status) { status.OnTaskCompleted("camera upload"); }}) {
        AppLifetimeStatus status;
        end(status);
        EXPECT_TRUE(status.CancellationToken().stop_requested());
        EXPECT_TRUE(status.IsSuspendingAndNotInExtendedExecution());
    }
}
