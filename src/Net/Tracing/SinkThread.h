#pragma once

#include "ITraceSink.h"

#include <Async/Thread.h>

namespace TavuNet {

/// Passes messages to the sink of the log on a thread of its own: a slow sink blocks no other thread, and what a sink
/// itself logs is not passed to it. Any thread.
class SinkThread {
public:
    explicit SinkThread(std::shared_ptr<ITraceSink> sink) : sink_(std::move(sink)) {}

    void Trace(TavuEventLevel level, int threadId, const std::string& message);
    /// Waits for pending messages and releases the sink.
    void Close();

private:
    std::atomic<std::shared_ptr<ITraceSink>> sink_;
    std::atomic<int> underWay_ = 0;
    std::optional<Async::ServiceThread> thread_{std::in_place, QStringLiteral("Trace sink")};
    const Async::Home place_ = thread_->Place();
};

}  // namespace TavuNet
