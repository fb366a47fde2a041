#include "TavuMetricsBackingStore.h"

#include "MetricsFile.h"

#include <Async/Together.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Metrics/TavuMetricsHttpClient.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log logLog{"TavuMetricsBackingStore"};

/// The service has read the events and will never accept them.
bool IsRefusal(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const TavuHttpException& answer) {
        return answer.statusCode == 400 || answer.statusCode == 413 || answer.statusCode == 422;
    } catch (...) {
        return false;
    }
}

}  // namespace

void TavuMetricsBackingStore::SetEnabled(bool isEnabled) {
    isEnabled_ = isEnabled;
    if (isEnabled) return;
    queue_.clear();
    later_.End();
}

void TavuMetricsBackingStore::Add(MetricsRecord event) {
    if (!isEnabled_) return;
    queue_.push_back(std::move(event));
    if (queue_.size() == 1) LogExceptionIfFaulted(FlushLaterAsync(later_.Begin()));
    if (queue_.size() == MaxJsonPayloadQueueCount) LogExceptionIfFaulted(FlushMetricsAsync());
}

Async::Task<> TavuMetricsBackingStore::FlushLaterAsync(std::stop_token token) {
    co_await clock_.DelayAsync(FlushPeriod, token);
    LogExceptionIfFaulted(FlushMetricsAsync());
}

Async::Task<> TavuMetricsBackingStore::FlushMetricsAsync(std::chrono::milliseconds patience) {
    flush_ = FlushAfterAsync(flush_, patience);
    return *flush_;
}

/// Flushes run one after the other, so that events arrive in their order.
Async::Task<> TavuMetricsBackingStore::FlushAfterAsync(std::optional<Async::Task<>> before,
                                                       std::chrono::milliseconds patience) {
    if (before && !before->IsDone()) {
        Async::Scope wait(Token());
        co_await Async::First(*before, clock_.DelayAsync(patience, wait.Token()));
    }
    before.reset();
    later_.End();
    const auto events = std::exchange(queue_, {});
    if (events.isEmpty()) co_return;

    const QByteArray text = co_await Async::RunInBackground([events] { return ConvertRequestsToJson(events); });
    if (HasInternetConnectivity()) {
        co_await PostExistingEventsOnFileAsync(patience);
        if (!isEnabled_) co_return;  // the user has disabled the metrics meanwhile
        logLog.Debug("Sending {0} metrics events", events.size());
        if (co_await SendAsync(text, patience)) co_return;
    }
    if (!isEnabled_) co_return;
    logLog.Debug("Appending {0} metrics to offline file", events.size());
    try {
        co_await Async::RunInBackground([text] { MetricsFile::Append(text); });
    } catch (const std::exception&) {
        logLog.Failed("writing metrics to file");
    }
}

/// False when it is worth trying again later.
Async::Task<bool> TavuMetricsBackingStore::SendAsync(QByteArray events, std::chrono::milliseconds patience) {
    const auto failure = co_await TryPostAsync(events, patience);
    if (failure && !IsOperationCanceledException(failure))
        logLog.Failed(failure, "sending metrics to {0}", TavuMetricsHttpClient::MetricsEndpoint().host());
    co_return !failure || IsRefusal(failure);
}

Async::Task<> TavuMetricsBackingStore::PostExistingEventsOnFileAsync(std::chrono::milliseconds patience) {
    try {
        const auto file = co_await Async::RunInBackground(&MetricsFile::BeginSending);
        const auto end = clock_.Uptime() + patience;
        int done = 0;
        for (const QByteArray& events : file.lines) {
            if (!isEnabled_ || clock_.Uptime() > end) break;
            logLog.Debug("Posting metrics batch #{0} from offline file", done + 1);
            const auto failure = events.isEmpty() ? nullptr : co_await TryPostAsync(events, patience);
            if (failure && !IsRefusal(failure)) {
                if (done > 0)
                    logLog.Failed(failure, "posting offline metrics file contents (managed {0} requests)", done);
                break;
            }
            ++done;
        }
        if (done > 0) co_await Async::RunInBackground([done] { MetricsFile::RemoveLines(done); });
    } catch (const std::exception&) {
        logLog.Failed("posting offline metrics to {0}", TavuMetricsHttpClient::MetricsEndpoint().host());
    }
}

/// Null when the service has accepted the events.
Async::Task<std::exception_ptr> TavuMetricsBackingStore::TryPostAsync(QByteArray events,
                                                                      std::chrono::milliseconds patience) {
    try {
        co_await TavuMetricsHttpClient::PostAsync(events, patience, Token());
        co_return nullptr;
    } catch (...) {
        co_return std::current_exception();
    }
}

}  // namespace Tavu
