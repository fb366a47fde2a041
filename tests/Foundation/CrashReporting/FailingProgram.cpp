#include <Foundation/CrashReporting/SentryAdapter.h>
#include <Foundation/CrashReporting/UnhandledErrors.h>
#include <Net/Tracing/LogIdentifier.h>

#include <QGuiApplication>

#include <thread>

using TavuNet::CrashReportHelper;

namespace {

/// Survives an exception in posted work, and ends with a second one, which is thrown in the given way.
void Fail(const std::string& way) {
    for (int i = 1; i <= 25; ++i) CrashReportHelper::LeaveBreadCrumb(fmt::format("step {0}.", i));
    Async::Home::Current().Post([] { throw std::runtime_error("in posted work"); });
    Async::Home::Current().Post([way] {
        CrashReportHelper::LeaveBreadCrumb("still alive");
        const auto end = [] { throw std::runtime_error("the end"); };
        if (way == "thread") std::thread(end).join();
        if (way == "noexcept") [&]() noexcept { end(); }();
        QTimer::singleShot(0, end);
    });
}

template <class Application>
int Run(int argc, char** argv) {
    Tavu::CatchingApplication<Application> application(argc, argv);
    Async::Home::Declare();
    TavuNet::TavuTrace::Initialize(TavuNet::LogIdentifier::Tavu, TavuNet::TavuEventLevel::Off);
    Tavu::SentryAdapter::Initialize(argv[1]);
    Tavu::SentryAdapter::EnsureAsyncHandlerContextRegistered();
    Fail(argv[2]);
    return application.exec();
}

}  // namespace

/// FailingProgram DSN event|thread|noexcept [window]
int main(int argc, char** argv) {
    Tavu::UnhandledErrors::Register();
    return argc > 3 ? Run<QGuiApplication>(argc, argv) : Run<QCoreApplication>(argc, argv);
}
