#pragma once

#include "IHttpRequestHandler.h"

#include <QFileDevice>
#include <QTcpSocket>

#include <chrono>
#include <vector>

namespace TavuNet {

/// The first handler that can handle the path of a request answers it.
using HttpRequestHandlers = std::vector<std::shared_ptr<IHttpRequestHandler>>;

/// A client's connection to the listener, from the first request to the last. The listener ends it by releasing it:
/// when the socket is disconnected, when the client takes too long, or when there are too many connections.
class HttpConnection : public QObject, public Async::Object {
public:
    HttpConnection(qintptr descriptor, const HttpRequestHandlers& handlers);

    const QTcpSocket& Socket() const { return socket_; }
    /// Answers one request after the other, and then disconnects the socket.
    Async::Task<> ServeAsync(std::stop_token token);

    /// Whether the client has missed its deadline for sending something.
    bool IsOverdue(std::chrono::milliseconds uptime) const { return expected_ && uptime >= *expected_; }
    /// Tells which connections to keep when there are too many: those that are being answered rank above those that
    /// wait for the client, and then the latest progress counts. (A paused player reads nothing for hours.)
    std::pair<bool, std::chrono::milliseconds> Importance() const { return {!expected_, lastProgress_}; }

private:
    /// False when the connection ends with this exchange.
    Async::Task<bool> ExchangeAsync(int number, std::stop_token token);
    Async::Task<TavuHttpRequest> ReadRequestAsync(int number, std::stop_token token);
    Async::Task<QByteArray> ReadHeadAsync(int number, std::stop_token token);
    Async::Task<QByteArray> ReadBodyAsync(qint64 length, std::stop_token token);
    Async::Task<TavuHttpAnswer> AnswerAsync(std::shared_ptr<IHttpRequestHandler> handler, TavuHttpRequest request,
                                            std::stop_token token);
    Async::Task<> SendBodyAsync(TavuHttpAnswer answer, std::stop_token token);
    /// Sends `length` bytes from the present position of the file.
    Async::Task<> SendFileAsync(std::shared_ptr<QFileDevice> file, qint64 length, std::stop_token token);
    void Write(const QByteArray& piece);
    /// Waits until the client has taken all but `rest` bytes.
    Async::Task<> DrainAsync(qint64 rest, std::stop_token token);
    Async::Task<> CloseAsync(std::stop_token token);

    /// Waits for more data from the client, at most until the deadline that `Expect` has set.
    Async::Task<> ReceiveAsync(std::stop_token token);
    void Expect(std::optional<std::chrono::milliseconds> within);

    const HttpRequestHandlers& handlers_;
    QTcpSocket socket_;
    SocketInfo info_;
    std::string client_;  ///< for log lines
    std::chrono::milliseconds lastProgress_{};
    std::optional<std::chrono::milliseconds> expected_;
};

}  // namespace TavuNet
