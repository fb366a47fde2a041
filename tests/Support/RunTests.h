#pragma once

#include <Async/Home.h>
#include <Platform/Network/OpenSsl.h>

#include <gtest/gtest.h>

#include <QFile>
#include <QRandomGenerator>
#include <QRunnable>
#include <QTemporaryDir>
#include <QThreadPool>

#include <dlfcn.h>
#include <cstdio>
#include <cstring>

/// AddressSanitizer cannot check reads in Qt and its libraries, which are built without it. Filling freed memory at
/// least makes what they read after a free wrong, so that a test can fail.
extern "C" const char* __asan_default_options() { return "max_free_fill_size=65536"; }

/// Stands in for Qt's own function, for all background work of the program. With TAVU_LATE_WORK=20, each piece of work
/// begins up to 20 ms late, which shows code that relies on its being quick, or done in order.
/// Qt's own work is not late: it paints large areas with these threads, while the main thread waits.
void QThreadPool::start(std::function<void()> work, int priority) {
    static const int longest = qEnvironmentVariableIntValue("TAVU_LATE_WORK");
    Dl_info caller;
    if (longest > 0 && dladdr(__builtin_return_address(0), &caller) && !std::strstr(caller.dli_fname, "libQt")) {
        work = [work = std::move(work)] {
            QThread::msleep(QRandomGenerator::global()->bounded(longest + 1));
            work();
        };
    }
    start(QRunnable::create(std::move(work)), priority);
}

/// A test may call `Async::Home::Leave` on the main thread, as a program does at its end. Declares the thread again for
/// the next test.
struct MainThread : testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override {
        if (!Async::Home::IsDeclared()) Async::Home::Declare();
    }
};

/// The `main` of a test program, around an application object of its kind.
template <class Application>
int RunTests(int argc, char** argv) {
    // Tests write into folders of their own, never into those of the developer.
    const QTemporaryDir home;
    for (const char* folder :
         {"XDG_DATA_HOME", "XDG_STATE_HOME", "XDG_CACHE_HOME", "XDG_CONFIG_HOME", "XDG_RUNTIME_DIR"})
        qputenv(folder, QFile::encodeName(home.filePath(folder)));

    Platform::KeepOpenSslToTheEnd();
    Application application(argc, argv);
    Async::Home::Declare();
    testing::InitGoogleTest(&argc, argv);
    testing::UnitTest::GetInstance()->listeners().Append(new MainThread);  // owned by the list
    const int failed = RUN_ALL_TESTS();
    if (!Async::Home::IsDeclared()) return failed;
    const auto hanging = Async::Home::Leave(std::chrono::seconds(1));
    for (const auto& coroutine : hanging) std::fprintf(stderr, "%s still waits\n", coroutine.c_str());
    return failed || !hanging.empty();
}
