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

/// Cuts the body of a "text/event-stream" into events, in whatever pieces it comes. One reader for each body: what ends
/// without an empty line never was an event.
class ServerSentEventReader {
public:
    static constexpr qsizetype MaximumSize = 1 << 20;  ///< of an event

    /// The events that `piece` completes. Fails with a `std::length_error` when one becomes too large.
    std::vector<ServerSentEvent> Read(QByteArrayView piece);

private:
    void ReadLine(const QByteArray& line, std::vector<ServerSentEvent>& events);

    QByteArray line_;  ///< that has not ended yet
    ServerSentEvent event_;
    QByteArray data_;
    bool hasData_ = false;
    bool isFirstLine_ = true;
    bool endsWithReturn_ = false;  ///< a line feed behind it belongs to the same end of a line
};

}  // namespace TavuNet
