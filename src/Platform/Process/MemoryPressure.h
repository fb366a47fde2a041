#pragma once

#include <QFileSystemWatcher>
#include <QObject>

namespace Platform {

enum class MemoryUsageLevel { Low = 0, Medium = 1, High = 2, OverLimit = 3 };

/// The memory that this process uses now, in bytes.
quint64 MemoryUsage();
/// The memory of this machine, in bytes.
quint64 MemorySize();

/// Returns freed memory to the system.
void ReleaseFreeMemory();
/// Limits how much freed memory the allocator keeps. Without this, each large picture that is deleted raises the
/// limits, and then each thread keeps tens of megabytes of its own. Called once, when a process begins.
void LimitFreeMemory();

/// Reports when the control group of this process comes near its memory limit, or has reached it. Without a limit,
/// nothing is reported. Main thread.
class MemoryPressure : public QObject {
    Q_OBJECT
public:
    /// `folder` is the group's; by default that of this process.
    explicit MemoryPressure(const QString& folder = GroupFolder());

signals:
    void usageIncreased(Platform::MemoryUsageLevel level);

private:
    static QString GroupFolder();
    /// How often each limit was reached.
    struct LimitHits {
        qint64 high = 0;
        qint64 max = 0;
    };
    LimitHits Read() const;
    void Compare();

    const QString file_;
    QFileSystemWatcher watcher_;
    LimitHits last_;
};

}  // namespace Platform
