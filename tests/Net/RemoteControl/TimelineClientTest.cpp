#include <Net/Http/TavuHttpException.h>
#include <Net/Model/TavuContainer.h>
#include <Net/RemoteControl/TimelineClient.h>
#include <Net/Timelines/TimelineData.h>

#include <Support/Await.h>
#include <Support/Containers.h>
#include <Support/HttpServer.h>

using namespace TavuNet;
using namespace std::chrono_literals;

TEST(TimelineClient, TellsServersAndControllers) {
    HttpServer server;
    const TimelineClient client(Attic{.address = server.Url().toString()}.Client());
    TimelineData film;
    film.key = "/library/metadata/7";
    film.playState = TimelineState::Playing;
    film.position = 90s;

    server.On("/:/timeline", HttpAnswer());
    EXPECT_EQ(Await(client.SendTimelineAsync(film)), nullptr);
    EXPECT_EQ(server.Log().back().Line(),
              "GET /:/timeline?key=%2Flibrary%2Fmetadata%2F7&state=playing&time=90000 HTTP/1.1");
    server.On("/:/timeline", HttpAnswer::Xml("<MediaContainer terminationCode='2006'/>"));
    EXPECT_EQ(Await(client.SendTimelineAsync(film))->Get("terminationCode"), "2006");
    server.On("/:/timeline", HttpAnswer::Html("Hello"));
    EXPECT_THROW(Await(client.SendTimelineAsync(film)), TavuException);
    server.On("/:/timeline", HttpAnswer{.status = 404});
    EXPECT_THROW(Await(client.SendTimelineAsync(film)), TavuHttpException);

    server.On("POST /:/timeline/", HttpAnswer());
    EXPECT_EQ(Await(client.SendTimelineAsync(QByteArray("<MediaContainer/>"))), nullptr);
    EXPECT_EQ(server.Log().back().body, "<MediaContainer/>");
}
