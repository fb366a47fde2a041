// Lists 50,000 photos of this device, as it serves them to other devices. The yardstick is `find` in the same folders.
#include <Foundation/LocalServer/LocalLibraryRequestHelper.h>
#include <Foundation/Process.h>
#include <Platform/Storage/Folders.h>
#include <Support/Places.h>

#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

using namespace Tavu;

namespace {

constexpr int photoCount = 50'000, folderCount = 500, pageSize = 60;  // a window first requests one page

QString pictures;

/// The photos are links to one file, but each has to be read.
void MakePhotos() {
    const QString photo = pictures + "/first.jpg";
    const QString sample = SourceFile("tests/StandIn/library/photos/pier.jpg");
    if (!QDir().mkpath(pictures) || !QFile::copy(sample, photo)) qFatal("%s cannot be copied", qPrintable(sample));
    for (int i = 0; i < photoCount; ++i) {
        const QString folder = QStringLiteral("%1/%2").arg(pictures).arg(i % folderCount);
        if (i < folderCount) QDir().mkpath(folder);
        const QString link = QStringLiteral("%1/IMG_%2.jpg").arg(folder).arg(i);
        if (::link(QFile::encodeName(photo), QFile::encodeName(link)) != 0) qFatal("No links on this disk");
    }
}

void Ask(LocalLibraryRequestHelper& library, int start) {
    const QString path = "/library/sections/1/all";
    const QUrl url(path +
                   QStringLiteral("?X-Tavu-Container-Start=%1&X-Tavu-Container-Size=%2").arg(start).arg(pageSize));
    const auto answer = library.HandleFileRequestAsync({.url = url}, path, {});
    while (!answer.IsDone()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    if (answer.Get().statusCode != 200) qFatal("No page");
}

std::shared_ptr<LocalLibraryRequestHelper> MakeLibrary() {
    return Async::Make<LocalLibraryRequestHelper>(*Preferences::Current());
}

void Find(benchmark::State& state) {
    for (auto _ : state) QProcess::execute("sh", {"-c", "find '" + pictures + "' > /dev/null"});
}

void FirstPage(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        QFile::remove(Platform::DataFolder() + "/LocalLibrary.db");
        const auto library = MakeLibrary();
        state.ResumeTiming();
        Ask(*library, 0);
    }
}

void LaterPage(benchmark::State& state) {
    const auto library = MakeLibrary();
    Ask(*library, 0);
    int start = 0;
    for (auto _ : state) Ask(*library, start = (start + pageSize) % photoCount);
}

BENCHMARK(Find)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(FirstPage)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(LaterPage)->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(photoCount / pageSize);

}  // namespace

int main(int argc, char** argv) {
    const QTemporaryDir home;
    for (const char* folder : {"XDG_DATA_HOME", "XDG_STATE_HOME", "XDG_CACHE_HOME", "XDG_CONFIG_HOME"})
        qputenv(folder, QFile::encodeName(home.filePath(folder)));
    pictures = home.filePath("Pictures");
    MakePhotos();
    QDir().mkpath(home.filePath("XDG_CONFIG_HOME"));
    QFile folders(home.filePath("XDG_CONFIG_HOME/user-dirs.dirs"));
    if (!folders.open(QIODevice::WriteOnly)) qFatal("No folders");
    folders.write("XDG_PICTURES_DIR=\"" + pictures.toUtf8() + "\"\n");
    folders.close();

    QCoreApplication application(argc, argv);
    const Process process(ProcessRole::Window, TavuNet::LogIdentifier::Tavu);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
