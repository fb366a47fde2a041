#pragma once

#include <Support/HttpServer.h>

namespace StandIn {

/// A media server with the library of `library/library.xml`. As any `HttpServer` it keeps what it was asked, can be
/// disturbed, and gives a route that the test adds precedence over its own.
class MediaServer : public HttpServer {
public:
    explicit MediaServer(const Place& place = {}, int films = 0,  // so many more films, in section 5
                         const QByteArray& name = "Attic");       // each name is another server

    const QByteArray& Name() const { return name_; }
    QByteArray Identifier() const;
    /// How a `Beacon` makes it known in the local network.
    HttpHeaders Announcement() const;

private:
    const QByteArray name_;
};

}  // namespace StandIn
