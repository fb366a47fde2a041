#include "HttpListener.h"

#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/TavuTrace.h>

#include <QHash>
#include <QTcpServer>

#include <algorithm>
#include <csignal>

namespace TavuNet {

using namespace std::chrono_literals;

/// The listening socket and its connections. Lives on the listener's thread.
class HttpListener::Server : public QTcpServer, public Async::Object {
public:
    explicit Server(const HttpRequestHandlers& handlers) : handlers_(handlers) {
        setListenBacklogSize(4 * maximumConnections);  // a client that finds it full waits a second
    }

    void Open(quint16 port) {
        if (listen(QHostAddress::Any, port)) return;
        TavuTrace::Error("[HttpListener] - binding endpoint to port {0}: {1}", port, errorString());
        if (!listen(QHostAddress::Any)) throw TavuException(errorString());
    }

protected:
    void incomingConnection(qintptr descriptor) override {
        if (connections_.size() == maximumConnections) EndLeastImportant();
        const auto connection = Async::Make<HttpConnection>(descriptor, handlers_);
        connect(&connection->Socket(), &QTcpSocket::disconnected, this, [this, ended = connection.get()] {
            std::erase_if(connections_, [ended](const auto& other) { return other.get() == ended; });
        });
        connections_.push_back(connection);
        LogExceptionIfFaulted(connection->ServeAsync(connection->Token()));
        if (!watch_ || watch_->IsDone()) watch_ = EndOverdueAsync(Token());
    }

private:
    /// Ends a connection of the IP address that has the most of them, so that no machine can displace the others.
    void EndLeastImportant() {
        const auto address = [](const auto& connection) { return connection->Socket().peerAddress(); };
        QHash<QHostAddress, int> places;
        for (const auto& connection : connections_) ++places[address(connection)];
        connections_.erase(std::ranges::min_element(connections_, {}, [&](const auto& connection) {
            return std::pair(-places[address(connection)], connection->Importance());
        }));
    }

    /// Checks the deadlines every five seconds, which is cheaper than a timer for each request. Since some client
    /// always keeps its connection open, checking more often would be most of the work of an idle application.
    Async::Task<> EndOverdueAsync(std::stop_token token) {
        while (!connections_.empty()) {
            co_await Async::Clock::Current().DelayAsync(5s, token);
            const auto now = Async::Clock::Current().Uptime();
            std::erase_if(connections_, [&](const auto& connection) { return connection->IsOverdue(now); });
        }
    }

    const HttpRequestHandlers& handlers_;
    std::vector<std::shared_ptr<HttpConnection>> connections_;
    std::optional<Async::Task<>> watch_;
};

HttpListener::HttpListener(HttpRequestHandlers handlers, quint16 port) : handlers_(std::move(handlers)) {
    std::signal(SIGPIPE, SIG_IGN);  // a client that hangs up while the kernel copies to it would end the process
    std::promise<quint16> opened;
    thread_.Place().Post([&] {
        try {
            server_ = Async::Make<Server>(handlers_);
            server_->Open(port);
            opened.set_value(server_->serverPort());
        } catch (...) {
            server_.reset();
            opened.set_exception(std::current_exception());
        }
    });
    port_ = opened.get_future().get();
    TavuTrace::Debug("[HttpListener] - Listening on port {0}", port_);
}

HttpListener::~HttpListener() {
    thread_.Place().Post([this] {
        server_->close();  // `server_` may be deleted later, but must accept nobody until then
        server_.reset();
    });
}

}  // namespace TavuNet
