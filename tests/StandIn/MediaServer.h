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
    int films = 0;                    // the number of generated films, in section 5
    int photos = 0;                   // the number of generated photos, in the section after that
    QByteArray name = "Attic";        // the identifier is derived from it
    QByteArray version = "3.2.0.14";  // before 0.9.13 there are no hubs, before 0.9.9.11 no play queues
    int queueWindow = 100;            // the most entries of a play queue in one answer
    qint64 convertedFilm = 2 << 20;   // films are cut after so many bytes for devices that sync; 0: whole, but small
    // With this function the server is unclaimed at first. It asks whether the account service accepts a claim token
    // (`AccountService::Register`).
    std::function<bool(const MediaServer& server, const QByteArray& claimToken)> registration = {};
};

/// A media server with the library of `library/library.xml`. As any `HttpServer` it logs its requests, can be
/// disturbed, and gives a route that the test adds precedence over its own.
class MediaServer : public HttpServer {
public:
    explicit MediaServer(const Place& place = {}, Traits traits = {});
    ~MediaServer();

    const QByteArray& Name() const { return traits_.name; }
    const QByteArray& Version() const { return traits_.version; }
    QByteArray Identifier() const;

    /// Imposes an answer or a behaviour from now on: "decision?generalDecisionCode=2500", "transcoder?speed=0.8"
    /// (README.md).
    void Instruct(const QByteArray& instruction);
    /// What devices sync from this server.
    const std::shared_ptr<StandIn::SyncLists>& SyncLists() const { return syncLists_; }
    /// The photos and videos that devices have uploaded.
    const std::shared_ptr<StandIn::Uploads>& Uploads() const { return uploads_; }
    /// The headers with which a `Beacon` announces the server in the local network.
    HttpHeaders Announcement() const;

private:
    const Traits traits_;
    const std::shared_ptr<Studio> studio_;
    const std::shared_ptr<Instructions> instructions_;
    const std::shared_ptr<StandIn::SyncLists> syncLists_;
    const std::shared_ptr<StandIn::Uploads> uploads_;
};

}  // namespace StandIn
