#include <Foundation/Lifetime/BackgroundTaskSchedule.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>
#include <Support/PrivateBus.h>

#include <QDateTime>
#include <QFile>
#include <QTemporaryDir>

using namespace std::chrono_literals;
using namespace Tavu;

/// Somebody who never has the window open for a quarter of an hour gets the photos uploaded, too.
TEST(BackgroundTaskSchedule, ContinuesThePauseOfTheLastProcessWithoutSystemd) {
    const char* const name = "tavu-test-task";
    const QTemporaryDir folder;
    const QString note = folder.filePath("started");
    QFile program(folder.filePath(name));
    ASSERT_TRUE(program.open(QIODevice::WriteOnly));
    program.write("#!/bin/sh\ntouch '" + note.toUtf8() + "'\n");
    program.close();
    program.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", folder.path().toUtf8() + ':' + path);

    const PrivateBus bus;
    Async::ManualClock clock;
    QFile pause(Platform::StateFolder() + '/' + name + ".pause");
    {
        const auto schedule = Async::Make<BackgroundTaskSchedule>("Test", name, "A test");
        ASSERT_TRUE(Await(schedule->RegisterAsync()));
        ASSERT_TRUE(Eventually([&] { return pause.exists(); }));
        clock.Advance(14min);
        EXPECT_FALSE(QFile::exists(note));
    }
    ASSERT_TRUE(pause.open(QIODevice::ReadWrite));
    ASSERT_TRUE(pause.setFileTime(QDateTime::currentDateTimeUtc().addSecs(-14 * 60), QFile::FileModificationTime));
    pause.close();

    const auto schedule = Async::Make<BackgroundTaskSchedule>("Test", name, "A test");
    ASSERT_TRUE(Await(schedule->RegisterAsync()));
    Async::Home::Settle();
    clock.Advance(1min);
    EXPECT_TRUE(Eventually([&] { return QFile::exists(note); }));
    Await(schedule->UnregisterAsync());
    EXPECT_FALSE(pause.exists());
    qputenv("PATH", path);
}
