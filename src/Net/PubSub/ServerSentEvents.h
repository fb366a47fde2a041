#pragma once

#include <QByteArray>
#include <QString>

#include <optional>
#include <vector>

namespace TavuNet {

/// One message of an event stream.
struct ServerSentEvent {
    QString data;  ///< its lines, joined by "\n"
    QString eventType;
    QString lastEventId;       ///< empty when the event has none
    std::optional<int> retry;  ///< milliseconds to wait before the next connection

    /// For the log.
    QString ToString() const;
};

/// Splits the body of a "text/event-stream" into events, in whatever pieces it arrives. Use one reader for each body:
/// an event that lacks the empty line at its end is dropped.
class ServerSentEventReader {
public:
    static constexpr qsizetype MaximumSize = 1 << 20;  ///< of one event, in bytes

    /// The events that `piece` completes. Fails with a `std::length_error` when one becomes too large.
    std::vector<ServerSentEvent> Read(QByteArrayView piece);

private:
    void ReadLine(const QByteArray& line, std::vector<ServerSentEvent>& events);

    QByteArray line_;  ///< the beginning of a line whose end has not arrived
    ServerSentEvent event_;
    QByteArray data_;
    bool hasData_ = false;
    bool isFirstLine_ = true;
    bool endsWithReturn_ = false;  ///< a line feed that follows belongs to the same line break
};

}  // namespace TavuNet
