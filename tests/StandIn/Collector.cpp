#include "Collector.h"

#include <QJsonArray>
#include <QJsonDocument>

#include <zlib.h>

#include <map>
#include <mutex>

namespace StandIn {

namespace {

/// The unpacked body; empty when it is not gzip.
QByteArray Unzip(const QByteArray& body) {
    QByteArray text(1 << 22, Qt::Uninitialized);
    z_stream stream{};
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(body.data()));
    stream.avail_in = uInt(body.size());
    stream.next_out = reinterpret_cast<Bytef*>(text.data());
    stream.avail_out = uInt(text.size());
    inflateInit2(&stream, MAX_WBITS + 16);
    const bool isWhole = inflate(&stream, Z_FINISH) == Z_STREAM_END;
    text.truncate(isWhole ? qsizetype(stream.total_out) : 0);
    inflateEnd(&stream);
    return text;
}

}  // namespace

struct Collector::State {
    std::mutex mutex;  // tests read and change the state from their own threads
    QByteArrayList lists;
    std::map<int, int> refusals;  // statuses, by the number of the request
    int requests = 0;
};

Collector::Collector(const Place& place, std::function<void(const QByteArray&)> show)
    : HttpServer(place), state_(std::make_shared<State>()) {
    On("POST /collect/event", [state = state_, show = std::move(show)](const HttpRequest& request) {
        const std::scoped_lock lock(state->mutex);
        if (const auto refusal = state->refusals.extract(++state->requests))
            return HttpAnswer{.status = refusal.mapped()};
        const QByteArray list = request.Header("Content-Encoding") == "gzip" ? Unzip(request.body) : request.body;
        if (!QJsonDocument::fromJson(list).isArray()) return HttpAnswer{.status = 400};
        state->lists << list;
        if (show) show(list);
        return HttpAnswer{.status = 204};
    });
}

void Collector::Refuse(int request, int status) {
    const std::scoped_lock lock(state_->mutex);
    state_->refusals[state_->requests + request] = status;
}

QByteArrayList Collector::Lists() const {
    const std::scoped_lock lock(state_->mutex);
    return state_->lists;
}

QList<QJsonObject> Collector::Events() const {
    QList<QJsonObject> events;
    for (const QByteArray& list : Lists())
        for (const auto event : QJsonDocument::fromJson(list).array()) events << event.toObject();
    return events;
}

QStringList Collector::EventNames() const {
    QStringList names;
    for (const QJsonObject& event : Events()) names << event["event"].toString();
    return names;
}

}  // namespace StandIn
