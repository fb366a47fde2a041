#include <Net/Http/TavuHttpException.h>
#include <Net/Library/StreamSelectionClient.h>

#include <Support/Await.h>
#include <Support/Containers.h>
#include <Support/HttpServer.h>

using namespace TavuNet;

struct StreamSelectionClientTest : testing::Test {
    StreamSelectionClientTest() { server.On("/**", HttpAnswer()); }

    /// A film in two parts, each with one video, two audio and one subtitle stream. `more` is added to the second part.
    std::shared_ptr<TavuItem> ReadFilm(const char* version, const QByteArray& more = {}) const {
        const auto part = [](const QByteArray& id, const QByteArray& more) {
            return "<Part id='" + id + "'><Stream id='" + id + "1' streamType='1'/><Stream id='" + id +
                   "2' streamType='2'/><Stream id='" + id + "3' streamType='2'/><Stream id='" + id +
                   "4' streamType='3'/>" + more + "</Part>";
        };
        return ReadItem("<Video type='movie'><Media>" + part("1", "") + part("2", more) + "</Media></Video>", {},
                        Attic{.address = server.Url().toString(), .version = version}.Client());
    }

    /// The result of the selection, and the requests that the server received.
    std::pair<bool, QStringList> Select(const TavuItem& film, const StreamSelectionClient::StreamIds& ids) {
        const bool wasAsked = Await(StreamSelectionClient(film.Media()[0]).SelectStreamsAsync(ids));
        QStringList targets;
        for (const HttpRequest& request : server.Log("POST /library/parts/*")) targets << request.target.mid(15);
        server.ClearLog();
        return {wasAsked, targets};
    }

    HttpServer server;
    TavuServerManager manager;
};

TEST_F(StreamSelectionClientTest, ChoosesTheSameInEveryFile) {
    using Asked = std::pair<bool, QStringList>;
    const auto film = ReadFilm("0.9.12.5");
    EXPECT_EQ(Select(*film, {.audio = 13, .subtitle = 0}),
              Asked(true, {"1?allParts=1&audioStreamID=13&subtitleStreamID=0"}));

    const auto onOldServer = ReadFilm("0.9.12.4");
    EXPECT_EQ(Select(*onOldServer, {.audio = 13, .subtitle = 0}),
              Asked(true, {"1?audioStreamID=13&subtitleStreamID=0", "2?audioStreamID=23&subtitleStreamID=0"}));
    EXPECT_EQ(Select(*onOldServer, {.audio = 99}), Asked(true, {"1?audioStreamID=99", "2?audioStreamID=99"}));
    EXPECT_EQ(Select(*onOldServer, {}), Asked(false, {}));
    const auto uneven = ReadFilm("0.9.12.4", "<Stream id='25' streamType='3'/>");
    EXPECT_EQ(Select(*uneven, {.audio = 13}), Asked(false, {}));

    const auto selected = StreamSelectionClient(film->Media()[0]).GetSelectedStreamIds();
    EXPECT_EQ(selected.audio, 12);
    EXPECT_EQ(selected.subtitle, 0);
}

TEST_F(StreamSelectionClientTest, TriesEveryFileBeforeItFails) {
    const auto film = ReadFilm("0.9.12.4");
    server.On("/library/parts/1", HttpAnswer{.status = 500});
    EXPECT_THROW(Select(*film, {.audio = 13}), TavuHttpException);
    EXPECT_EQ(server.Log("/library/parts/2").size(), 1U);
}
