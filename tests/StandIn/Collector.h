#pragma once

#include <Support/HttpServer.h>

#include <QJsonObject>

namespace StandIn {

/// The service that collects usage events.
///
///     Collector collector;
///     MyTavuHosts::Initialize({.metricsServices = {collector.Url().toString()}});
///     collector.Refuse(2, 503);  // the second request from now on
class Collector : public HttpServer {
public:
    /// `show` gets each list of events as it came, on the server's thread.
    explicit Collector(const Place& place = {.address = "127.0.0.5"}, std::function<void(const QByteArray&)> show = {});

    void Refuse(int request, int status);

    /// The accepted lists of events as they came, and all events in them.
    QByteArrayList Lists() const;
    QList<QJsonObject> Events() const;
    /// The names of these events, such as "client:start".
    QStringList EventNames() const;

private:
    struct State;
    const std::shared_ptr<State> state_;
};

}  // namespace StandIn
