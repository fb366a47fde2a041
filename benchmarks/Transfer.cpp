// TransferBenchmark ADDRESS FILE: downloads a file as sync does, for a comparison with `curl -C - -o FILE ADDRESS`.
#include <Net/Http/HttpBinaryTransfer.h>
#include <Platform/Network/NetworkInformation.h>

#include <QCoreApplication>
#include <QFileInfo>

#include <sys/resource.h>
#include <cstdio>

namespace {

struct Network : Platform::NetworkInformation {
    std::optional<Platform::ConnectionProfile> InternetConnectionProfile() const override {
        return Platform::ConnectionProfile{};
    }
    QStringList HostNames() const override { return {}; }
    bool HasCellularAdapter() const override { return false; }
};

Async::Task<> TransferAsync(QStringList arguments) {
    const TavuNet::HttpBinaryTransfer transfer{.address = arguments[1], .file = arguments[2]};
    const auto outcome = co_await transfer.RunAsync({});
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    const auto seconds = [](const timeval& time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
    std::printf("outcome %d  %lld bytes  cpu %.2f s  peak %ld MB\n", int(outcome),
                static_cast<long long>(QFileInfo(arguments[2]).size()),
                seconds(usage.ru_utime) + seconds(usage.ru_stime), usage.ru_maxrss / 1024);
    QCoreApplication::quit();
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    if (argc != 3) return 2;
    Async::Home::Declare();
    const Network network;
    QMetaObject::invokeMethod(qApp, [] { static_cast<void>(TransferAsync(qApp->arguments())); }, Qt::QueuedConnection);
    return QCoreApplication::exec();
}
