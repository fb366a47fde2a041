#include "EventSource.h"

#include <Async/Together.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Network/NetworkInformation.h>

namespace TavuNet {

using namespace std::chrono_literals;

namespace {

constexpr std::chrono::milliseconds usualPause = 3s, shortestPause = 100ms;
constexpr auto longestSilence = 5min;

}  // namespace

void EventSource::Start() { LogExceptionIfFaulted(ReadAgainAndAgainAsync(run_.Begin())); }

void EventSource::Stop() {
    run_.End();
    if (state_ != EventSourceState::Closed) Tell(EventSourceState::Closed);
}

Async::Task<> EventSource::ReadAgainAndAgainAsync(std::stop_token token) {
    while (true) {
        Tell(EventSourceState::Connecting);
        bool isSilent = false;
        try {
            isSilent = co_await ReadAsync(token);
        } catch (const std::exception&) {  // services go away and come back
        }
        Async::ThrowIfCanceled(token);
        // The reconnection time that the service sets may be zero. It applies after an open stream, not while the
        // service is down, and has a lower limit, or we would reconnect without a pause when a proxy ends each
        // connection at once.
        const auto pause = std::max(reconnectionTime_, state_ == EventSourceState::Open ? shortestPause : usualPause);
        Tell(EventSourceState::Closed);
        if (!isSilent) co_await clock_.DelayAsync(pause, token);
    }
}

/// True when the connection may be dead: no data has arrived for long, and routers forget idle connections without
/// closing them, or this machine has lost an address.
Async::Task<bool> EventSource::ReadAsync(std::stop_token token) {
    const auto* network = Platform::NetworkInformation::Current();
    const int lostAddresses = network ? network->LostAddresses() : 0;
    HeaderTable headers{{"Accept", "text/event-stream"}, {"Cache-Control", "max-age=0"}};
    if (!lastEventId_.isEmpty()) headers.Add("Last-Event-ID", lastEventId_.toUtf8());
    const TavuHttpClient client{.automaticDecompression = false, .sendTavuHeaders = false};
    const auto response = co_await client.SendAsync({.url = address_, .headers = headers}, token);
    if (response->StatusCode() != 200 || response->ContentType() != "text/event-stream") co_return false;

    Tell(EventSourceState::Open);
    ServerSentEventReader reader;
    while (true) {
        Async::Scope patience(token);
        const auto endWhenLost = [&] {
            if (network->LostAddresses() != lostAddresses) patience.EndAfter(0ms, clock_);
        };
        if (network)
            QObject::connect(network, &Platform::NetworkInformation::networkStatusChanged, patience.Context(),
                             endWhenLost);
        const auto reading = response->ReadAsync(16 * 1024, patience.Token());
        co_await Async::First(reading, clock_.DelayAsync(longestSilence, patience.Token()));
        if (!reading.IsDone()) co_return true;
        const QByteArray piece = co_await reading;
        if (piece.isEmpty()) co_return false;
        for (const auto& event : reader.Read(piece)) {
            Async::ThrowIfCanceled(token);  // a receiver of the previous event may have called `Stop`
            Dispatch(event);
        }
    }
}

void EventSource::Dispatch(const ServerSentEvent& event) {
    if (!event.lastEventId.isEmpty()) lastEventId_ = event.lastEventId;
    if (event.retry) reconnectionTime_ = std::chrono::milliseconds(*event.retry);
    emit eventReceived(event);
}

void EventSource::Tell(EventSourceState state) {
    state_ = state;
    emit stateChanged(state);
}

}  // namespace TavuNet
