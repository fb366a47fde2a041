#pragma once

#include <QFileSystemWatcher>
#include <QObject>

namespace Platform {

enum class MemoryUsageLevel { Low = 0, Medium = 1, High = 2, OverLimit = 3 };

/// What this process has in memory now, in bytes.
quint64 MemoryUsage();
/// What this machine has, in bytes.
quint64 MemorySize();

/// Gives back to the system what was freed.
void ReleaseFreeMemory();

/// Tells when the control group that we run in comes near the memory it may use, or has reached it. Where nobody set a
/// limit, nothing comes. Main thread.
class MemoryPressure : public QObject {
    Q_OBJECT
public:
    /// `folder` is the group's; by default that of this process.
    explicit MemoryPressure(const QString& folder = GroupFolder());

signals:
    void usageIncreased(Platform::MemoryUsageLevel level);

private:
    static QString GroupFolder();
    /// How often each limit was met.
    struct Meetings {
        qint64 high = 0;
        qint64 max = 0;
    };
    Meetings Read() const;
    void Compare();

    const QString file_;
    QFileSystemWatcher watcher_;
    Meetings last_;
};

}  // namespace Platform
