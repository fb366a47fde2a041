#include "MyTavuClientBase.h"

#include "MyTavuHosts.h"

#include <Async/Together.h>
#include <Net/Http/NetworkReply.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Services/Resources.h>

namespace TavuNet {

namespace {

TavuException CannotReach() { return TavuException(Resources::GetString("CannotReachMyTavu_Exception_Message")); }

Async::Task<TavuClient::Container> GetOwnContainer(MyTavuClientBase service, QString accessToken, QString path,
                                                   std::stop_token token) {
    const auto container = co_await service.MakeClient(accessToken)->GetContainerAsync(path, token);
    if (container->Sender() != DocumentSender::AccountService) throw CannotReach();
    co_return container;
}

}  // namespace

TavuClient::Pointer MyTavuClientBase::MakeClient(const QString& accessToken) const {
    if (accessToken.isEmpty()) throw TavuException(Resources::GetString("UserNotSignedIn"));
    const auto client = TavuClient::FromMyTavuAccessToken(accessToken, timeout_);
    if (!client) throw CannotReach();
    return client;
}

Async::Task<TavuClient::Container> MyTavuClientBase::GetOwnContainerAsync(QString accessToken, QString path,
                                                                          std::stop_token token) const {
    return GetOwnContainer(*this, std::move(accessToken), std::move(path), std::move(token));
}

Async::Task<QByteArray> ReadMyTavuAnswerAsync(TavuClient::Response response, std::chrono::milliseconds timeout,
                                              std::stop_token token) {
    constexpr qint64 largest = 1 << 20;
    if (!MyTavuHosts::IsAuthenticatedMyTavuHost(response->Url().host())) throw CannotReach();
    Async::Scope reading(token);
    const auto text = response->ReadContentAsync(largest, reading.Token());
    co_await Async::First(text, Async::Clock::Current().DelayAsync(timeout, reading.Token()));
    if (!text.IsDone())
        throw TavuException("Timeout connecting to server " + MyTavuHosts::MyTavuUrl().host(),
                            std::make_exception_ptr(TimeoutException()));
    co_return co_await text;
}

}  // namespace TavuNet
