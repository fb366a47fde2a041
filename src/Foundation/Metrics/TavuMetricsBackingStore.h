#pragma once

#include <Async/Scope.h>
#include <Net/Metrics/MetricsRecord.h>
#include <Net/Services/Timeouts.h>

namespace Tavu {

/// The usage events of this process on their way to the metrics service. They travel together: when there are many, or
/// after five minutes. Without the internet they go into a file (`MetricsFile`), and from there to the service with the
/// next ones that reach it. Main thread only.
class TavuMetricsBackingStore : public Async::Object {
public:
    static constexpr int MaxJsonPayloadQueueCount = 20;
    static constexpr std::chrono::minutes FlushPeriod{5};

    explicit TavuMetricsBackingStore(Async::Clock& clock) : clock_(clock) {}

    /// Off, it takes nothing, and forgets what it has not sent yet.
    void SetEnabled(bool isEnabled);
    bool IsEnabled() const { return isEnabled_; }

    void Add(TavuNet::MetricsRecord event);
    /// Ends when all events so far are sent or in the file. No request takes longer than `patience`, and what is in the
    /// file is sent for about as long.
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
    std::optional<Async::Task<>> flush_;  ///< the last that began
};

}  // namespace Tavu
