#pragma once

#include "TavuMetricsBackingStore.h"

#include <Foundation/Display/DisplayInfoService.h>
#include <Platform/Process/Battery.h>
#include <Platform/Process/ProcessWide.h>

#include <QObject>

namespace Tavu {

/// What an event tells of the device beside what all tell.
enum class DeviceStatusField { None = 0, DisplayOrientation = 1 };

/// Something that happened, for those who want to know how the application is used.
struct MetricsEvent {
    QString name;  ///< "client:click"
    TavuNet::MetricsRecord properties = {};
    bool isInteraction = true;  ///< the user did it, not the application by itself
    DeviceStatusField deviceStatus = DeviceStatusField::None;
};

/// Tells the metrics service of the installation how the application is used, as long as the user allows it. What
/// happens often has a function of its own that knows its words: see the headers beside this one.
class TavuMetricsClient : public QObject, public Async::Object, public Platform::ProcessWide<TavuMetricsClient> {
    Q_OBJECT
public:
    TavuMetricsClient(std::shared_ptr<const DisplayInfoService> display, Async::Clock& clock);

    /// Any thread, any time. Takes no longer than it takes to write down the event, and never fails. Does nothing while
    /// nobody wants to know, so nobody needs to ask.
    static void Report(MetricsEvent event);

    /// The user allows it. Without a service it stays off all the same.
    void SetEnabled(bool isEnabled);
    /// For whoever keeps something only to report it later.
    static bool IsEnabled() { return Current() && Current()->store_->IsEnabled(); }
    /// For the moments before the process ends or sleeps: see `TavuMetricsBackingStore`.
    Async::Task<> FlushMetricsAsync(std::chrono::milliseconds patience = TavuNet::Timeouts::MyTavuDefault) {
        return store_->FlushMetricsAsync(patience);
    }

private:
    void Add(const MetricsEvent& event, Async::Clock::Time time);

    const std::shared_ptr<const DisplayInfoService> display_;
    const std::shared_ptr<TavuMetricsBackingStore> store_;
    std::shared_ptr<Platform::Battery> battery_;  ///< while it is on
    TavuNet::MetricsRecord device_;               ///< empty before the first event
};

}  // namespace Tavu
