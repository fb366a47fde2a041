#include <Foundation/LocalServer/HttpLogsRequestHandler.h>
#include <Foundation/LocalServer/HttpProxyRequestHandler.h>
#include <Foundation/LocalServer/HttpResourcesRequestHandler.h>
#include <Foundation/LocalServer/HttpWebRequestHandler.h>
#include <Foundation/LocalServer/LocalProxyInfo.h>
#include <Foundation/Process.h>
#include <Foundation/Tracing/PapertrailManager.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Listener/HttpListener.h>
#include <Support/Await.h>
#include <Support/FakeNetwork.h>
#include <Support/HttpServer.h>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

class LocalServerTest : public testing::Test {
protected:
    LocalServerTest() { SetSelfServerPort(listener.Port()); }
    ~LocalServerTest() override { SetSelfServerPort(std::nullopt); }

    struct Answer {
        int status;
        QByteArray body;
        HeaderTable headers;
    };
    Answer Ask(const QString& path, HeaderTable headers = {}) const {
        return Ask(QUrl(QStringLiteral("http://127.0.0.1:%1").arg(listener.Port()) + path), headers);
    }
    static Answer Ask(const QUrl& url, const HeaderTable& headers = {}) {
        const TavuHttpClient client{.automaticDecompression = false, .sendTavuHeaders = false};
        const auto response = Await(client.SendAsync({.url = url, .headers = headers}));
        return {response->StatusCode(), Await(response->ReadContentAsync(64 << 20)), response->Headers()};
    }

    Process process{ProcessRole::Window, LogIdentifier::Tavu};
    const std::shared_ptr<HttpLogsRequestHandler> logs = Async::Make<HttpLogsRequestHandler>();
    const HttpListener listener{{logs, Async::Make<HttpResourcesRequestHandler>(*process.preferences),
                                 Async::Make<HttpProxyRequestHandler>(), Async::Make<HttpWebRequestHandler>()},
                                0};
};

}  // namespace

TEST_F(LocalServerTest, TellsWhatThisDeviceOffers) {
    Await(process.RestoreAsync());
    process.preferences->ListenForRemoteControlCommands.Set(false);
    EXPECT_EQ(Ask("/resources").body.trimmed(), "<MediaContainer />");

    process.preferences->ListenForRemoteControlCommands.Set(true);
    const auto answer = Ask("/resources/");
    EXPECT_EQ(answer.headers.Get("Content-Type"), "text/xml");
    EXPECT_EQ(answer.headers.Get("Cache-Control"), "no-cache");
    const QByteArray identifier = "machineIdentifier=\"" + process.preferences->DeviceUuid().toUtf8() + '"';
    EXPECT_TRUE(answer.body.contains("<Player title=\"")) << answer.body.constData();
    EXPECT_TRUE(answer.body.contains(identifier));
    EXPECT_TRUE(
        answer.body.contains("protocolVersion=\"1\" protocolCapabilities=\"timeline,playback,mirror,playqueues\" "
                             "deviceClass=\"pc\" />"));
    EXPECT_FALSE(answer.body.contains("<Server"));

    EXPECT_EQ(Ask("/resources/other").status, 404);
    EXPECT_TRUE(Ask("/web/img/blank.png?1").body.startsWith("\x89PNG"));
    EXPECT_EQ(Ask("/web/other").status, 400);
}

TEST_F(LocalServerTest, GivesLogsOnlyToHelpersInNeed) {
    TavuTrace::Info("A line for the helper");
    process.networkLogging->SetValue(true);
    EXPECT_EQ(Ask("/resources/logs").status, 200);
    process.networkLogging->SetValue(false);
    EXPECT_EQ(Ask("/resources/logs").status, 403);
    logs->Enable();
    const auto log = Ask("/resources/logs?log=tavu", {{"Origin", "http://page.example"}});
    EXPECT_TRUE(log.body.contains("A line for the helper"));
    EXPECT_FALSE(log.headers.Has("Access-Control-Allow-Origin"));
    const FakeNetwork network({.hostNames = {"desk", "desk.home.example"}});
    for (const char* host : {"page.example", "desk.page.example", "page.home.example"})
        EXPECT_EQ(Ask("/resources/logs", {{"Host", host}}).status, 403) << "a page whose name leads here: " << host;
    for (const char* host : {"desk", "desk.local:32468", "desk.lan", "desk.home.example:32468"})
        EXPECT_EQ(Ask("/resources/logs", {{"Host", host}}).status, 200) << host;
    EXPECT_EQ(Ask("/resources/logs?log=ShareTarget").status, 404);
    EXPECT_EQ(Ask("/resources/logs?log=..%2Fpasswords").status, 400);
}

TEST_F(LocalServerTest, FetchesMediaForOurPlayer) {
    HttpServer server;
    const QByteArray film = QByteArray("0123456789").repeated(100'000);
    server.On("/film", {.headers = {{"Content-Type", "video/mp4"}, {"Accept-Ranges", "none"}}, .body = film});
    const LocalProxyInfo info{.setUserAgent = "Player 1", .setCookies = "a=1; b=2", .forceAcceptByteRanges = true};
    const QUrl url = info.ToUrl(server.Url("/film?x=a%2Fb&y"), false);

    EXPECT_EQ(Ask(url).body, film);
    const auto part = Ask(url, {{"Range", "bytes=999995-"}, {"Cookie", "b=3"}});
    EXPECT_EQ(part.status, 206);
    EXPECT_EQ(part.body, "56789");
    EXPECT_EQ(part.headers.Get("Content-Range"), "bytes 999995-999999/1000000");
    EXPECT_EQ(part.headers.Get("Accept-Ranges"), "bytes");

    const HttpRequest request = server.Log().back();
    EXPECT_EQ(request.target, "/film?x=a%2Fb&y");
    EXPECT_EQ(request.Header("Host"), server.Url().authority().toLatin1());
    EXPECT_EQ(request.Header("User-Agent"), "Player 1");
    EXPECT_EQ(request.Header("Cookie"), "a=1; b=3");
    EXPECT_FALSE(request.HasHeader("X-Tavu-Client-Identifier"));
    EXPECT_EQ(Ask(LocalProxyInfo().ToUrl(server.Url("/gone"), true)).status, 404);
    EXPECT_TRUE(server.Log().back().HasHeader("X-Tavu-Client-Identifier"));
}

TEST_F(LocalServerTest, RefusesWhatIsNotForOurPlayer) {
    HttpServer server;
    const QString url = LocalProxyInfo().ToUrl(server.Url("/film"), false).toString(QUrl::FullyEncoded);
    EXPECT_EQ(Ask(QUrl(url + "0")).status, 403) << "the password comes last";
    EXPECT_EQ(Ask("/proxy?url=" + server.Url("/film").toString()).status, 403);
    EXPECT_EQ(Ask(QUrl(url + "&cookies=a%3D1%0D%0AHost:%20other")).status, 400);
    EXPECT_EQ(Ask(QUrl(url + "&userAgent=a%0AHost:%20other")).status, 400);
    EXPECT_EQ(Ask(LocalProxyInfo().ToUrl(QUrl("file://localhost/etc/passwd"), false)).status, 400);
    EXPECT_TRUE(server.Log().empty());
}

TEST_F(LocalServerTest, HandsOnThatAServerFailed) {
    HttpServer server;
    server.On("/film", {.body = QByteArray(1'000'000, 'a'), .cutAfter = 500'000});
    EXPECT_THROW(Ask(LocalProxyInfo().ToUrl(server.Url("/film"), false)), TavuException);
    server.Disturb("/film", [](HttpAnswer& answer) { answer.hangsUp = true; });
    EXPECT_EQ(Ask(LocalProxyInfo().ToUrl(server.Url("/film"), false)).status, 500);
    EXPECT_EQ(Ask("/resources").status, 200);
}
