#pragma once

#include "TavuMetricsBackingStore.h"

#include <Foundation/Display/DisplayInfoService.h>
#include <Platform/Process/Battery.h>
#include <Platform/Process/ProcessWide.h>

#include <QObject>

namespace Tavu {

/// Details about the device that only some events report.
enum class DeviceStatusField { None = 0, DisplayOrientation = 1 };

/// An event for the usage metrics.
struct MetricsEvent {
    QString name;  ///< "client:click"
    TavuNet::MetricsRecord properties = {};
    bool isInteraction = true;  ///< true for an action of the user, false for one of the application itself
    DeviceStatusField deviceStatus = DeviceStatusField::None;
};

/// Reports the use of the application to the metrics service of the installation, as long as the user allows it. The
/// headers beside this one have functions for frequent events, which know the terms of the service.
class TavuMetricsClient : public QObject, public Async::Object, public Platform::ProcessWide<TavuMetricsClient> {
    Q_OBJECT
public:
    TavuMetricsClient(std::shared_ptr<const DisplayInfoService> display, Async::Clock& clock);

    /// Any thread, at any time. Only queues the event, and never fails. Does nothing while the metrics are disabled, so
    /// callers need not check.
    static void Report(MetricsEvent event);

    /// Follows the user's choice. Without a metrics service, the metrics stay disabled in any case.
    void SetEnabled(bool isEnabled);
    /// For code that stores something only to report it later.
    static bool IsEnabled() { return Current() && Current()->store_->IsEnabled(); }
    /// For the moments before the process ends or is suspended: see `TavuMetricsBackingStore`.
    Async::Task<> FlushMetricsAsync(std::chrono::milliseconds patience = TavuNet::Timeouts::MyTavuDefault) {
        return store_->FlushMetricsAsync(patience);
    }

private:
    void Add(const MetricsEvent& event, Async::Clock::Time time);

    const std::shared_ptr<const DisplayInfoService> display_;
    const std::shared_ptr<TavuMetricsBackingStore> store_;
    std::shared_ptr<Platform::Battery> battery_;  ///< set while the metrics are enabled
    TavuNet::MetricsRecord device_;               ///< empty before the first event
};

}  // namespace Tavu
