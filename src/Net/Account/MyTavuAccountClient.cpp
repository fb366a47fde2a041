#include "MyTavuAccountClient.h"

#include "MyTavuHosts.h"

#include <Net/Devices/ConnectionRules.h>
#include <Net/Http/NetworkReply.h>
#include <Net/Http/Paths.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuHeaders.h>
#include <Net/Http/UnreadableAnswer.h>
#include <Net/Model/PropertyContainer.h>
#include <Net/Services/Resources.h>
#include <Net/Tracing/Log.h>

namespace TavuNet {

namespace {

/// `<user id="7" title="Jane" home="1" …><username>jane</username><authentication-token>…`
MyTavuAccount ReadAccount(const QByteArray& text) {
    const auto document = Document::Read(text);
    if (document->Name(Document::Root) != "user") throw XmlException("This is no user");
    const PropertyContainer user(document, Document::Root);
    const auto isSet = [&](std::string_view name) { return FromTavuBoolean(user.Find(name).value_or("")); };

    MyTavuAccount account;
    account.id = user.Get<std::optional<qint64>>("id").value_or(MyTavuAccount::InvalidUserId);
    account.thumb = user.Get("thumb");
    account.queueEmail = user.Get("queueEmail");
    account.isInHome = isSet("home");
    account.isRestricted = isSet("restricted");
    account.pinHash = user.Get("pin");
    account.title = user.Get("title");
    for (const auto child : document->Children(Document::Root)) {
        const std::string_view name = document->Name(child), value = document->Text(child);
        const auto content = QString::fromUtf8(value);
        if (name == "username") account.userName = content;
        else if (name == "email") account.emailAddress = content;
        else if (name == "authentication-token") account.accessToken = content;
        else if (name == "joined-at") {
            // Parse the time zone, too: read as local time, an hour that daylight saving time skips would be invalid.
            const QDateTime time = QDateTime::fromString(content, "yyyy-MM-dd HH:mm:ss t");
            if (time.isValid()) account.joinedAt = time.toUTC();
        }
    }
    if (!account.IsSignedIn()) throw XmlException("There is no access token");
    return account;
}

Async::Task<MyTavuAccount> Exchange(std::chrono::milliseconds timeout, TavuHttpRequest request, std::stop_token token) {
    const auto response = co_await TavuHttpClient{.timeout = timeout}.SendAsync(request, token);
    if (response->StatusCode() == 503) throw TavuHttpException(503, Resources::GetString("MyTavuServiceUnavailable"));
    co_await response->ThrowIfUnsuccessfulAsync(token);
    const QByteArray document = co_await ReadMyTavuAnswerAsync(response, timeout, token);
    try {
        const MyTavuAccount account = ReadAccount(document);
        if (account.id != MyTavuAccount::InvalidUserId)
            Log("MyTavuAccountClient").Debug("Signed in as account {0}", account.id);
        co_return account;
    } catch (const std::exception&) {
        ThrowUnreadableAnswer(Log("MyTavuAccountClient"));
    }
}

/// Replaces the network's own message for an unreachable host, which does not help somebody who wants to sign in.
[[noreturn]] void FailToReach(const TavuException& failure) {
    try {
        if (failure.nested_ptr()) failure.rethrow_nested();
    } catch (const HttpRequestException&) {
        throw TavuException(Resources::GetString("CannotReachMyTavu_Exception_Message"));
    } catch (...) {
    }
    throw;
}

Async::Task<MyTavuAccount> PerformRequest(std::chrono::milliseconds timeout, HttpVerb method, QString path,
                                          QString accessToken, QueryStringBuilder form, std::stop_token token) {
    // Passwords go over encrypted connections only, whatever the settings of the installation say.
    const QUrl service = MyTavuHosts::MyTavuUrl();
    if (service.isEmpty() || !IsSecure(service))
        throw TavuException(Resources::GetString("CannotReachMyTavu_Exception_Message"));

    TavuHttpRequest request{.method = method, .url = ParseAddress(CombinePaths(service.toString(), path))};
    if (!accessToken.isEmpty()) request.headers.Set(TavuHeaders::XTavuToken, accessToken.toUtf8());
    if (!form.IsEmpty()) request.postData = ToDevice(form.ToRawQueryString().toUtf8());
    try {
        co_return co_await Exchange(timeout, request, token);
    } catch (const TavuException& failure) {
        FailToReach(failure);
    }
}

Async::Task<MyTavuAccount> CreateAccount(std::chrono::milliseconds timeout, QString userName, QString emailAddress,
                                         QString password, std::stop_token token) {
    for (const auto& [value, missing] :
         {std::pair(userName, "UsernameRequired"), {emailAddress, "EmailRequired"}, {password, "PasswordRequired"}})
        if (value.isEmpty()) throw TavuException(Resources::GetString(missing));
    co_return co_await PerformRequest(timeout, HttpVerb::Post, "/users.xml", {},
                                      {{"email", emailAddress}, {"username", userName}, {"password", password}}, token);
}

}  // namespace

Async::Task<MyTavuAccount> MyTavuAccountClient::LoginAsync(QString userName, QString password,
                                                           std::stop_token token) const {
    return PerformRequest(Timeout(), HttpVerb::Post, "/users/sign_in.xml", {},
                          {{"user[login]", userName}, {"user[password]", password}}, token);
}

Async::Task<MyTavuAccount> MyTavuAccountClient::GetAccountAsync(QString accessToken, std::stop_token token) const {
    return PerformRequest(Timeout(), HttpVerb::Get, "/users/account.xml", accessToken, {}, token);
}

Async::Task<MyTavuAccount> MyTavuAccountClient::CreateAccountAsync(QString userName, QString emailAddress,
                                                                   QString password, std::stop_token token) const {
    return CreateAccount(Timeout(), userName, emailAddress, password, token);
}

Async::Task<MyTavuAccount> MyTavuAccountClient::SwitchHomeUserAsync(qint64 userId, QString pin, QString accessToken,
                                                                    std::stop_token token) const {
    const auto form = pin.isNull() ? QueryStringBuilder() : QueryStringBuilder{{"pin", pin}};
    return PerformRequest(Timeout(), HttpVerb::Post, QStringLiteral("/api/home/users/%1/switch").arg(userId),
                          accessToken, form, token);
}

}  // namespace TavuNet
