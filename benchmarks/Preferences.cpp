// What preferences cost: reads a second from memory, and the time that a change takes. A line for each.
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Platform/Storage/Folders.h>

#include <QCoreApplication>
#include <QTemporaryDir>

#include <thread>

using namespace Tavu;
using Clock = std::chrono::steady_clock;

namespace {

double MicrosecondsSince(Clock::time_point start) {
    return std::chrono::duration<double, std::micro>(Clock::now() - start).count();
}

void Print(const char* what, std::vector<double> microseconds) {
    std::ranges::sort(microseconds);
    std::printf("%-44s median %8.1f us  p99 %8.1f  max %8.1f\n", what, microseconds[microseconds.size() / 2],
                microseconds[microseconds.size() * 99 / 100], microseconds.back());
}

std::shared_ptr<Preferences> Open(const char* what) {
    const auto start = Clock::now();
    auto preferences = Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
    Print(what, {MicrosecondsSince(start)});
    return preferences;
}

template <class ReadFour>
void Reads(const char* what, int threads, ReadFour readFour) {
    constexpr int rounds = 1'000'000;
    std::atomic<qint64> total = 0;
    const auto start = Clock::now();
    std::vector<std::jthread> readers;
    for (int i = 0; i < threads; ++i)
        readers.emplace_back([&] {
            qint64 sum = 0;
            for (int round = 0; round < rounds; ++round) sum += readFour();
            total += sum;
        });
    readers.clear();
    std::printf("%-44s %d threads %8.1f million reads/s  (%lld)\n", what, threads,
                4.0 * rounds * threads / MicrosecondsSince(start), total.load() % 10);
}

void Writes() {
    Platform::SettingsStore store(Platform::ConfigFolder() + "/rows.db");
    store.Follow([] {});
    std::vector<double> changed, saved;
    const auto change = [&](int number) {
        const QString name = "preferenceNumber" + QString::number(number % 200);
        const auto start = Clock::now();
        store.Set("Local", name, number);
        changed.push_back(MicrosecondsSince(start));
    };
    const auto waitUntilSaved = [&] {
        for (const auto task = store.SavedAsync(); !task.IsDone();) std::this_thread::yield();
    };
    for (int number = 0; number < 1000; ++number) {
        const auto start = Clock::now();
        change(number);
        waitUntilSaved();
        saved.push_back(MicrosecondsSince(start));
    }
    Print("row changed", changed);
    Print("row changed, and waited for the file", saved);

    const auto start = Clock::now();
    for (int number = 1000; number < 2000; ++number) change(number);
    waitUntilSaved();
    Print("row written, one of 1000", {MicrosecondsSince(start) / 1000});
}

}  // namespace

int main(int argc, char** argv) {
    const QTemporaryDir home;
    qputenv("XDG_CONFIG_HOME", QFile::encodeName(home.path()));
    const QCoreApplication application(argc, argv);
    Async::Home::Declare();
    const EventManager events;
    Open("preferences opened, the first time").reset();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    auto preferences = Open("preferences opened");

    const auto readNumbers = [&] {
        return preferences->ThemeMusicVolume() + preferences->SubtitleSize().value_or(1) +
               preferences->EnableDirectPlay() + preferences->SyncCachedUsedDiskSpace();
    };
    const auto readTexts = [&] {
        return preferences->DeviceUuid().size() + preferences->DeviceName().size() +
               preferences->SyncFolderStorageToken().size() + preferences->CameraUploadAlbumName().size();
    };
    for (const int threads : {1, 4}) {
        Reads("preferences: numbers and switches", threads, readNumbers);
        Reads("preferences: texts", threads, readTexts);
    }
    Writes();
    preferences.reset();
    Async::Home::Leave(std::chrono::seconds(1));
}
