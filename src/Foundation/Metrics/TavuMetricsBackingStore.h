#pragma once

#include <Async/Scope.h>
#include <Net/Metrics/MetricsRecord.h>
#include <Net/Services/Timeouts.h>

namespace Tavu {

/// Collects the usage events of this process and sends them together: when there are many, or after five minutes.
/// Without the internet they are stored in a file (`MetricsFile`), and sent with the next events that reach the
/// service. Main thread only.
class TavuMetricsBackingStore : public Async::Object {
public:
    static constexpr int MaxJsonPayloadQueueCount = 20;
    static constexpr std::chrono::minutes FlushPeriod{5};

    explicit TavuMetricsBackingStore(Async::Clock& clock) : clock_(clock) {}

    /// While disabled, it accepts no events; disabling it also drops those that were not sent yet.
    void SetEnabled(bool isEnabled);
    bool IsEnabled() const { return isEnabled_; }

    void Add(TavuNet::MetricsRecord event);
    /// Ends when all events so far are sent or stored in the file. No request takes longer than `patience`, and sending
    /// stored events stops after about the same time.
    Async::Task<> FlushMetricsAsync(std::chrono::milliseconds patience = TavuNet::Timeouts::MyTavuDefault);

private:
    Async::Task<> FlushLaterAsync(std::stop_token token);
    Async::Task<> FlushAfterAsync(std::optional<Async::Task<>> before, std::chrono::milliseconds patience);
    Async::Task<bool> SendAsync(QByteArray events, std::chrono::milliseconds patience);
    Async::Task<> PostExistingEventsOnFileAsync(std::chrono::milliseconds patience);
    Async::Task<std::exception_ptr> TryPostAsync(QByteArray events, std::chrono::milliseconds patience);

    Async::Clock& clock_;
    bool isEnabled_ = false;
    QList<TavuNet::MetricsRecord> queue_;
    Async::Latest later_{Token()};
    std::optional<Async::Task<>> flush_;  ///< the flush that began last
};

}  // namespace Tavu
