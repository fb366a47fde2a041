#pragma once

#include <Support/HttpServer.h>

namespace StandIn {

class Instructions;
class MediaServer;
class Studio;
class SyncLists;
class Uploads;

/// What distinguishes one media server from another.
struct Traits {
    int films = 0;                    // so many more, in section 5
    int photos = 0;                   // the same, behind them
    QByteArray name = "Attic";        // each name is another server
    QByteArray version = "3.2.0.14";  // before 0.9.13 it has no rows, before 0.9.9.11 no play queues
    int queueWindow = 100;            // so many entries of a play queue come at once
    qint64 convertedFilm = 2 << 20;   // so much of a video is there for devices that take it along
    // It belongs to nobody until this says that it belongs to the account which gave out the token
    // (`AccountService::Register`).
    std::function<bool(const MediaServer& server, const QByteArray& claimToken)> registration = {};
};

/// A media server with the library of `library/library.xml`. As any `HttpServer` it keeps what it was asked, can be
/// disturbed, and gives a route that the test adds precedence over its own.
class MediaServer : public HttpServer {
public:
    explicit MediaServer(const Place& place = {}, Traits traits = {});
    ~MediaServer();

    const QByteArray& Name() const { return traits_.name; }
    const QByteArray& Version() const { return traits_.version; }
    QByteArray Identifier() const;

    /// What it shall say or do from now on: "decision?generalDecisionCode=2500", "transcoder?speed=0.8" (README.md).
    void Instruct(const QByteArray& instruction);
    /// What devices are to have of it.
    const std::shared_ptr<StandIn::SyncLists>& SyncLists() const { return syncLists_; }
    /// What devices have sent it.
    const std::shared_ptr<StandIn::Uploads>& Uploads() const { return uploads_; }
    /// How a `Beacon` makes it known in the local network.
    HttpHeaders Announcement() const;

private:
    const Traits traits_;
    const std::shared_ptr<Studio> studio_;
    const std::shared_ptr<Instructions> instructions_;
    const std::shared_ptr<StandIn::SyncLists> syncLists_;
    const std::shared_ptr<StandIn::Uploads> uploads_;
};

}  // namespace StandIn
