// Parses a server's answer into the model, as a request does, and prints the time and memory that it takes:
//
//     ContainerBenchmark films.xml [times] [rows]
//
// "rows" also reads from every item the texts that a list shows.
#include <Net/Model/TavuContainer.h>

#include <QFile>

#include <sys/resource.h>

#include <malloc.h>
#include <chrono>
#include <cstdio>

using namespace TavuNet;

namespace {

double HeapMegabytes() {
    const auto heap = ::mallinfo2();
    return static_cast<double>(heap.uordblks + heap.hblkhd) / 1e6;
}

std::shared_ptr<TavuContainer> Read(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) qFatal("Cannot read %s", qPrintable(path));
    return TavuContainer::FromXml({}, "/library/sections/1/all", file.readAll());
}

/// The texts of a tile.
qsizetype ShowRows(const TavuContainer& container) {
    qsizetype length = 0;
    for (const auto& item : container.Children())
        length += item->GetTitle().size() + item->Get("thumb").size() + item->Get<int>("year") % 2 +
                  item->Address().size() + item->ViewCount();
    return length;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 2) return std::fprintf(stderr, "ContainerBenchmark FILE [TIMES] [rows]\n"), 2;
    const int times = argc > 2 ? std::atoi(argv[2]) : 1;
    const bool showsRows = argc > 3;

    std::vector<double> milliseconds;
    double kept = 0;
    std::size_t count = 0;
    for (int i = 0; i < times; ++i) {
        const double before = HeapMegabytes();
        const auto start = std::chrono::steady_clock::now();
        const auto container = Read(argv[1]);
        count = container->Children().size();
        if (showsRows && !ShowRows(*container)) return 1;
        milliseconds.push_back(
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
        kept = HeapMegabytes() - before;
    }
    std::ranges::sort(milliseconds);
    rusage usage{};
    ::getrusage(RUSAGE_SELF, &usage);
    std::printf("median %9.3f ms  kept %6.1f MB  peak %6.1f MB  %zu items\n", milliseconds[milliseconds.size() / 2],
                kept, static_cast<double>(usage.ru_maxrss) / 1e3, count);
}
