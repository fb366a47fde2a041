#pragma once

#include "ServerSentEvents.h"

#include <Async/Scope.h>

#include <QObject>
#include <QUrl>

namespace TavuNet {

enum class EventSourceState { Connecting = 1, Open = 2, Closed = 3 };

/// Keeps a stream of server-sent events open: when it ends or fails, connects again after a pause and tells the server
/// the id of the last event. The requests carry none of the headers that identify this device.
class EventSource : public QObject, public Async::Object {
    Q_OBJECT
public:
    EventSource(const QUrl& address, Async::Clock& clock) : address_(address), clock_(clock) {}

    /// Connect to the signals before this call, or the first events are lost.
    void Start();
    void Stop();

signals:
    void stateChanged(TavuNet::EventSourceState state);
    void eventReceived(const TavuNet::ServerSentEvent& event);

private:
    Async::Task<> ReadAgainAndAgainAsync(std::stop_token token);
    Async::Task<bool> ReadAsync(std::stop_token token);
    void Dispatch(const ServerSentEvent& event);
    void Tell(EventSourceState state);

    const QUrl address_;
    Async::Clock& clock_;
    Async::Latest run_{Token()};
    EventSourceState state_ = EventSourceState::Closed;
    std::chrono::milliseconds reconnectionTime_{3000};
    QString lastEventId_;
};

}  // namespace TavuNet
