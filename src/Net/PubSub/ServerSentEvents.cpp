#include "ServerSentEvents.h"

#include <Net/Tools/ProtocolText.h>

namespace TavuNet {

QString ServerSentEvent::ToString() const {
    QString text = "EventType: " + eventType + "\r\nData: " + data + "\r\nLastEventId: " + lastEventId + "\r\n";
    if (retry) text += "Retry: " + QString::number(*retry) + "\r\n";
    return text;
}

std::vector<ServerSentEvent> ServerSentEventReader::Read(QByteArrayView piece) {
    std::vector<ServerSentEvent> events;
    for (const char c : piece) {
        const bool isSameEnd = std::exchange(endsWithReturn_, c == '\r') && c == '\n';
        if (isSameEnd) continue;
        if (c == '\r' || c == '\n') ReadLine(std::exchange(line_, {}), events);
        else line_.append(c);
        if (line_.size() + data_.size() > MaximumSize) throw std::length_error("An event is too long");
    }
    return events;
}

void ServerSentEventReader::ReadLine(const QByteArray& text, std::vector<ServerSentEvent>& events) {
    QByteArrayView line = text;
    if (std::exchange(isFirstLine_, false) && line.startsWith("\xEF\xBB\xBF")) line = line.sliced(3);
    if (line.isEmpty()) {
        data_.chop(1);
        event_.data = QString::fromUtf8(data_);
        data_.clear();
        const ServerSentEvent event = std::exchange(event_, {});
        if (std::exchange(hasData_, false)) events.push_back(event);
        return;
    }
    const qsizetype colon = line.indexOf(':');
    const QByteArrayView field = colon < 0 ? line : line.first(colon);  // empty for a comment
    QByteArrayView value = colon < 0 ? QByteArrayView() : line.sliced(colon + 1);
    if (value.startsWith(' ')) value = value.sliced(1);
    if (field == "data") {
        data_.append(value).append('\n');
        hasData_ = true;
    } else if (field == "event") {
        event_.eventType = QString::fromUtf8(value);
    } else if (field == "id") {
        event_.lastEventId = QString::fromUtf8(value);
    } else if (field == "retry") {
        const auto time = ParseNumber<int>({value.data(), static_cast<std::size_t>(value.size())});
        if (time && *time >= 0) event_.retry = time;
    }
}

}  // namespace TavuNet
