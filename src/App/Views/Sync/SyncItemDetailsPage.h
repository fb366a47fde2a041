#pragma once

#include "SyncItemDetailsPageDataSource.h"

#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// Shows the progress of each film, song or picture of a sync item. Opened with a `TavuSyncItem`.
class SyncItemDetailsPage : public SuspendResumePage<SyncItemDetailsPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    SyncItemDetailsPage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override;
    bool IsOpenedWith(const NavigationParameter& parameter) const override;

    /// Opens the page of the item in this row: the copy on this device, or the original on the server.
    Q_INVOKABLE void Open(Tavu::SyncSubItemDataSource* row);

protected:
    bool NeedsPrimaryServer() const override { return false; }

private:
    Async::Task<> OpenAsync(std::shared_ptr<const SyncSubItemDataSource> row, std::stop_token token);
};

}  // namespace Tavu
