#pragma once

#include <Net/Http/TavuClient.h>

namespace TavuNet {

/// What the clients of the account service have in common: a time limit. They can be kept or made for one request, on
/// any thread with an event loop.
///
/// All of them fail with a `TavuException` whose message is fit for the user: with a `TavuHttpException` when the
/// service refuses, and at once when nobody is signed in or the installation names no account service.
class MyTavuClientBase {
public:
    explicit MyTavuClientBase(std::chrono::milliseconds timeout = Timeouts::MyTavuDefault) : timeout_(timeout) {}

    std::chrono::milliseconds Timeout() const { return timeout_; }
    /// For the user of this token; never null.
    TavuClient::Pointer MakeClient(const QString& accessToken) const;
    /// What only the service itself can know, like the user's devices. It may send others elsewhere, but whoever
    /// answers there is not believed.
    Async::Task<TavuClient::Container> GetOwnContainerAsync(QString accessToken, QString path,
                                                            std::stop_token token) const;

private:
    std::chrono::milliseconds timeout_;
};

/// The body of an answer that is a small document, and no container. Fails when another host gave it.
Async::Task<QByteArray> ReadMyTavuAnswerAsync(TavuClient::Response response, std::chrono::milliseconds timeout,
                                              std::stop_token token);

}  // namespace TavuNet
