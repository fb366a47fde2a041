#pragma once

#include <Async/Task.h>
#include <Platform/Process/ProcessWide.h>

#include <QStringList>

namespace Tavu {

/// Provides the work for which a suspension may wait.
class IExtendedExecutionTasksProvider {
public:
    virtual ~IExtendedExecutionTasksProvider() = default;

    /// Ends when all of this work is done.
    virtual Async::Task<> Tasks() const = 0;
    /// "sync", "camera upload"
    virtual QStringList GetPendingTaskNames() const = 0;
};

/// Tells the application core for which work it has to wait before the process is suspended. Main thread only.
class ExtendedExecutionManager : public Platform::ProcessWide<ExtendedExecutionManager> {
public:
    void Initialize(std::shared_ptr<IExtendedExecutionTasksProvider> tasksProvider) {
        tasksProvider_ = std::move(tasksProvider);
    }

    /// Ends at once when there is no work.
    Async::Task<> CurrentWorkTask() const { return tasksProvider_ ? tasksProvider_->Tasks() : NoWork(); }
    QStringList GetPendingTaskNames() const {
        return tasksProvider_ ? tasksProvider_->GetPendingTaskNames() : QStringList();
    }

private:
    static Async::Task<> NoWork() { co_return; }

    std::shared_ptr<IExtendedExecutionTasksProvider> tasksProvider_;
};

}  // namespace Tavu
