#include "SinkThread.h"

#include <QScopedValueRollback>

namespace TavuNet {

namespace {

constexpr int mostUnderWay = 10000;  // further messages do not reach a slow sink

/// Whether this thread is running the sink: what it logs meanwhile is not passed to the sink.
thread_local bool isInSink = false;

Async::Task<> HandOverAsync(std::shared_ptr<ITraceSink> sink, TavuEventLevel level, int threadId, std::string message,
                            std::atomic<int>* underWay) {
    try {
        co_await sink->TraceAsync(level, threadId, std::move(message));
    } catch (...) {  // the message is in the file; a line about each failure would double that
    }
    --*underWay;
}

}  // namespace

void SinkThread::Trace(TavuEventLevel level, int threadId, const std::string& message) {
    const auto sink = sink_.load();
    if (!sink || isInSink) return;
    const QScopedValueRollback busy(isInSink, true);
    if (!sink->IsEnabled() || underWay_ >= mostUnderWay) return;

    ++underWay_;
    place_.Post([=, this] {
        isInSink = true;
        static_cast<void>(HandOverAsync(sink, level, threadId, message, &underWay_));
    });
}

void SinkThread::Close() {
    sink_ = std::shared_ptr<ITraceSink>();
    thread_.reset();
}

}  // namespace TavuNet
