#pragma once

#include "HttpConnection.h"

#include <Async/Thread.h>

namespace TavuNet {

/// The one door that this application opens to the network: a small HTTP/1.1 server, on a thread of its own. It knows
/// no paths; its handlers do. Whatever clients send, or fail to send, takes bounded memory and time, and leaves the
/// next one served.
class HttpListener {
public:
    static constexpr quint16 defaultPort = 32468;
    static constexpr int maximumConnections = 100;

    /// Listens at once, on any free port when `port` is taken. Fails with a `TavuException` when there is none.
    explicit HttpListener(HttpRequestHandlers handlers, quint16 port = defaultPort);
    HttpListener(const HttpListener&) = delete;
    /// Ends all connections. Handlers may still ask this thread meanwhile.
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
