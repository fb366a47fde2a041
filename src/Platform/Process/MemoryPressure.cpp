#include "MemoryPressure.h"

#include <QFile>

#include <malloc.h>
#include <unistd.h>

namespace Platform {

quint64 MemoryUsage() {
    QFile file(QStringLiteral("/proc/self/statm"));
    if (!file.open(QIODevice::ReadOnly)) return 0;
    return file.readAll().split(' ').value(1).toULongLong() * quint64(sysconf(_SC_PAGESIZE));
}

quint64 MemorySize() { return quint64(sysconf(_SC_PHYS_PAGES)) * quint64(sysconf(_SC_PAGESIZE)); }

void ReleaseFreeMemory() { malloc_trim(0); }

void LimitFreeMemory() {
    mallopt(M_MMAP_THRESHOLD, 1 << 20);  // larger blocks return to the system at once
    mallopt(M_TRIM_THRESHOLD, 2 << 20);  // how much free memory each thread keeps behind its last block
}

MemoryPressure::MemoryPressure(const QString& folder) : file_(folder + "/memory.events"), last_(Read()) {
    if (QFile::exists(file_)) watcher_.addPath(file_);
    connect(&watcher_, &QFileSystemWatcher::fileChanged, this, &MemoryPressure::Compare);
}

QString MemoryPressure::GroupFolder() {
    QFile file(QStringLiteral("/proc/self/cgroup"));
    if (!file.open(QIODevice::ReadOnly)) return {};
    for (const QByteArray& line : file.readAll().split('\n'))
        if (line.startsWith("0::")) return "/sys/fs/cgroup" + QString::fromUtf8(line.mid(3));
    return {};
}

MemoryPressure::LimitHits MemoryPressure::Read() const {
    LimitHits now;
    QFile file(file_);
    if (!file.open(QIODevice::ReadOnly)) return now;
    for (const QByteArray& line : file.readAll().split('\n')) {
        if (line.startsWith("high ")) now.high = line.mid(5).toLongLong();
        if (line.startsWith("max ")) now.max = line.mid(4).toLongLong();
    }
    return now;
}

void MemoryPressure::Compare() {
    const LimitHits before = std::exchange(last_, Read());
    if (last_.max > before.max) emit usageIncreased(MemoryUsageLevel::OverLimit);
    else if (last_.high > before.high) emit usageIncreased(MemoryUsageLevel::High);
}

}  // namespace Platform
