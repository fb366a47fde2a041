#pragma once

#include "HttpConnection.h"

#include <Async/Thread.h>

namespace TavuNet {

/// The HTTP/1.1 server through which others reach this application, on its own thread. It has no paths itself; its
/// handlers do. Whatever a client sends, or fails to send, uses a limited amount of memory and time, and other clients
/// are still served.
class HttpListener {
public:
    static constexpr quint16 defaultPort = 32468;
    static constexpr int maximumConnections = 100;

    /// Listens at once, on any free port when `port` is taken. Fails with a `TavuException` when there is none.
    explicit HttpListener(HttpRequestHandlers handlers, quint16 port = defaultPort);
    HttpListener(const HttpListener&) = delete;
    /// Ends all connections. Meanwhile, handlers can still run work on the calling thread.
    ~HttpListener();

    quint16 Port() const { return port_; }

private:
    class Server;

    const HttpRequestHandlers handlers_;
    std::shared_ptr<Server> server_;
    quint16 port_ = 0;
    Async::ServiceThread thread_{"HTTP listener"};
};

}  // namespace TavuNet
