#pragma once

#include "StatusPageDataSource.h"

#include <App/Pages/SuspendResumePage.h>

#include <map>

namespace Tavu {

/// What goes on in the background: what is synced to this device and uploaded from it, and what friends are up to. A
/// pane for each, with commands of its own.
class StatusPage : public SuspendResumePage<StatusPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    StatusPage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override;

    /// Refreshes one pane. A failure is only logged.
    Async::Task<> RefreshDataSourceAsync(StatusPivot pivot);

protected:
    /// Most panes are about this device and the account.
    bool NeedsPrimaryServer() const override { return false; }
    void RegisterPageScope(Async::Scope& scope) override;

private:
    void ShowCommands();

    std::map<StatusPane*, std::shared_ptr<PageCommands>> commands_;
};

}  // namespace Tavu
