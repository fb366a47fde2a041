#pragma once

#include <Net/Http/TavuClient.h>

namespace TavuNet {

/// Base of the account service's clients, which hold nothing but a time limit. Keep one or make one for each request,
/// on any thread with an event loop.
///
/// All of them fail with a `TavuException` whose message is fit for the user: with a `TavuHttpException` when the
/// service refuses, and at once when nobody is signed in or the installation names no account service.
class MyTavuClientBase {
public:
    explicit MyTavuClientBase(std::chrono::milliseconds timeout = Timeouts::MyTavuDefault) : timeout_(timeout) {}

    std::chrono::milliseconds Timeout() const { return timeout_; }
    /// A client for the user to whom this token belongs; never null.
    TavuClient::Pointer MakeClient(const QString& accessToken) const;
    /// Requests what only the account service itself knows, such as the user's devices. The service may redirect
    /// requests, but an answer from another host is refused.
    Async::Task<TavuClient::Container> GetOwnContainerAsync(QString accessToken, QString path,
                                                            std::stop_token token) const;

private:
    std::chrono::milliseconds timeout_;
};

/// Reads the body of an answer that is a small document, but no container. Fails when another host sent the answer.
Async::Task<QByteArray> ReadMyTavuAnswerAsync(TavuClient::Response response, std::chrono::milliseconds timeout,
                                              std::stop_token token);

}  // namespace TavuNet
