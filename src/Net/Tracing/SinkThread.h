#pragma once

#include "ITraceSink.h"

#include <Async/Thread.h>

namespace TavuNet {

/// Hands messages to the sink of the log on a thread of its own: a slow sink holds up nobody, and one that logs does
/// not feed itself. Any thread.
class SinkThread {
public:
    explicit SinkThread(std::shared_ptr<ITraceSink> sink) : sink_(std::move(sink)) {}

    void Trace(TavuEventLevel level, int threadId, const std::string& message);
    /// Waits for the messages under way and lets go of the sink.
    void Close();

private:
    std::atomic<std::shared_ptr<ITraceSink>> sink_;
    std::atomic<int> underWay_ = 0;
    std::optional<Async::ServiceThread> thread_{std::in_place, QStringLiteral("Trace sink")};
    const Async::Home place_ = thread_->Place();
};

}  // namespace TavuNet
