#include <App/Popups/FailureText.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpException.h>
#include <Support/Await.h>
#include <Support/HttpServer.h>

#include <QScopeGuard>
#include <QSslConfiguration>

using namespace Tavu;
using namespace std::chrono_literals;

TEST(FailureTextTest, SaysWhatFailedWithoutTheWordsOfTheLog) {
    HttpServer server;
    TavuNet::TavuServerManager manager;
    const auto attic = std::make_shared<TavuNet::TavuServer>("attic");
    attic->name = "Attic";
    attic->AddOrReplaceConnection(std::make_shared<TavuNet::TavuConnection>(server.Url()));
    manager.AddServer(attic);
    const TavuNet::TavuClient client(attic->Connections().front());
    const auto textOf = [&](HttpAnswer answer) {
        server.On("/film", answer);
        try {
            Await(client.DownloadContainerAsync(TavuNet::HttpVerb::Get, "/film", {.timeout = 1s}));
            return QString();
        } catch (const std::exception&) {
            return FailureText(std::current_exception(), "Cabin");
        }
    };
    EXPECT_EQ(textOf({.status = 500}), "Attic has a problem (error 500). Try again later.");
    EXPECT_EQ(textOf({.status = 401}), "Attic refused access.");
    EXPECT_EQ(textOf({.status = 404}), "Attic can’t find this.");
    EXPECT_EQ(textOf(HttpAnswer::Xml("<Response code='1003' status='The disk is full'/>", 500)), "The disk is full");
    const QString hotel = "Attic isn’t responding. This network may need you to sign in first.";
    EXPECT_EQ(textOf(HttpAnswer::Html("<html>Welcome to our hotel</html>")), hotel);
    EXPECT_EQ(textOf(HttpAnswer::Redirect("ftp://hotel.example/login")), hotel) << "nobody follows that";
    const QString silence = " isn’t responding. It may be asleep, or this device may be offline.";
    EXPECT_EQ(textOf({.hangsUp = true}), "Cabin" + silence) << "such a failure names no server itself";
    EXPECT_EQ(textOf({.late = HttpAnswer::untilReleased}), "Cabin" + silence);
    EXPECT_EQ(FailureText(std::make_exception_ptr(TavuNet::TavuException("Enter a name"))), "Enter a name");
    EXPECT_EQ(FailureText(std::make_exception_ptr(TavuNet::TavuHttpException(507)), "Attic"),
              "Attic’s disk is full. Free up some space there, then try again.");
    EXPECT_EQ(FailureText(std::make_exception_ptr(TavuNet::TavuHttpException(502))),
              "The server has a problem (error 502). Try again later.");
}

/// Requests go to the IP address in such a name.
TEST(FailureTextTest, NamesAServerWithASecureName) {
    TavuNet::SetSecureDirectHostSuffix(".direct.example");
    const auto before = QSslConfiguration::defaultConfiguration();
    const auto restore = qScopeGuard([&] {
        QSslConfiguration::setDefaultConfiguration(before);
        TavuNet::SetSecureDirectHostSuffix({});
    });
    QSslConfiguration trust = before;
    trust.addCaCertificates(HttpServer::Authority());
    QSslConfiguration::setDefaultConfiguration(trust);
    HttpServer server({.address = "127.0.0.4", .isSecure = true});
    server.On("/film", {.status = 500});
    QUrl address = server.Url();
    address.setHost("127-0-0-4.attic.direct.example");
    TavuNet::TavuServerManager manager;
    const auto attic = std::make_shared<TavuNet::TavuServer>("attic");
    attic->name = "Attic";
    attic->AddOrReplaceConnection(std::make_shared<TavuNet::TavuConnection>(address));
    manager.AddServer(attic);
    try {
        Await(TavuNet::TavuClient(attic->Connections().front()).GetContainerAsync("/film"));
        FAIL();
    } catch (const std::exception&) {
        EXPECT_EQ(FailureText(), "Attic has a problem (error 500). Try again later.");
    }
}
