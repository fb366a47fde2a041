#include "EventSource.h"

#include <Net/Http/TavuHttpClient.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace TavuNet {

void EventSource::Start() { LogExceptionIfFaulted(ReadAgainAndAgainAsync(run_.Begin())); }

void EventSource::Stop() {
    run_.End();
    if (state_ != EventSourceState::Closed) Tell(EventSourceState::Closed);
}

Async::Task<> EventSource::ReadAgainAndAgainAsync(std::stop_token token) {
    while (true) {
        Tell(EventSourceState::Connecting);
        try {
            co_await ReadAsync(token);
        } catch (const std::exception&) {  // services go away and come back
        }
        Async::ThrowIfCanceled(token);
        Tell(EventSourceState::Closed);
        co_await clock_.DelayAsync(reconnectionTime_, token);
    }
}

Async::Task<> EventSource::ReadAsync(std::stop_token token) {
    HeaderTable headers{{"Accept", "text/event-stream"}, {"Cache-Control", "max-age=0"}};
    if (!lastEventId_.isEmpty()) headers.Add("Last-Event-ID", lastEventId_.toUtf8());
    const TavuHttpClient client{.automaticDecompression = false, .sendTavuHeaders = false};
    const auto response = co_await client.SendAsync({.url = address_, .headers = headers}, token);
    if (response->StatusCode() != 200 || response->ContentType() != "text/event-stream") co_return;

    Tell(EventSourceState::Open);
    ServerSentEventReader reader;
    while (true) {
        const QByteArray piece = co_await response->ReadAsync(16 * 1024, token);
        if (piece.isEmpty()) co_return;
        for (const auto& event : reader.Read(piece)) {
            Async::ThrowIfCanceled(token);  // whoever got the one before may have had enough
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
