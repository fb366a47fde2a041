#include "MyTavuClientBase.h"

#include "MyTavuHosts.h"

#include <Net/Http/NetworkReply.h>
#include <Net/Services/Resources.h>

namespace TavuNet {

TavuClient::Pointer MyTavuClientBase::MakeClient(const QString& accessToken) const {
    if (accessToken.isEmpty()) throw TavuException(Resources::GetString("UserNotSignedIn"));
    const auto client = TavuClient::FromMyTavuAccessToken(accessToken, timeout_);
    if (!client) throw TavuException(Resources::GetString("CannotReachMyTavu_Exception_Message"));
    return client;
}

Async::Task<QByteArray> ReadMyTavuAnswerAsync(TavuClient::Response response, std::chrono::milliseconds timeout,
                                              std::stop_token token) {
    constexpr qint64 largest = 1 << 20;
    Async::Scope reading(token);
    const auto text = response->ReadContentAsync(largest, reading.Token());
    co_await Async::First(text, Async::Clock::Current().DelayAsync(timeout, reading.Token()));
    if (!text.IsDone())
        throw TavuException("Timeout connecting to server " + MyTavuHosts::MyTavuUrl().host(),
                            std::make_exception_ptr(TimeoutException()));
    co_return co_await text;
}

}  // namespace TavuNet
