#include "FilmClock.h"
#include "MediaServer.h"

#include <Async/Clock.h>
#include <Support/Await.h>

#include <QImage>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QProcess>

#include <pugixml.hpp>

using namespace std::chrono_literals;

struct MediaServerTest : testing::Test {
    std::unique_ptr<QNetworkReply> Send(const QByteArray& method, const QByteArray& target,
                                        const HttpHeaders& headers = {}) {
        QNetworkRequest request(server.Url(target));
        for (const auto& [name, value] : headers) request.setRawHeader(name, value);
        std::unique_ptr<QNetworkReply> reply(client.sendCustomRequest(request, method));
        EXPECT_TRUE(Eventually([&] { return reply->isFinished(); })) << target.constData();
        return reply;
    }

    /// The container at `target`, valid until the next call.
    pugi::xml_node Get(const QByteArray& target, const HttpHeaders& headers = {}, const QByteArray& method = "GET") {
        document.load_string(Send(method, target, headers)->readAll().constData());
        return document.document_element();
    }

    static QStringList Titles(pugi::xml_node container) {
        QStringList titles;
        for (auto item : container.children()) titles << item.attribute("title").value();
        return titles;
    }

    /// "/library/metadata/26"
    QByteArray Find(const QByteArray& title) {
        const auto found =
            Get("/search?query=" + title.toPercentEncoding()).find_child_by_attribute("title", title.constData());
        return found.attribute("key").value();
    }

    StandIn::MediaServer server;
    QNetworkAccessManager client;
    pugi::xml_document document;
};

TEST_F(MediaServerTest, ListsTheWindowOfWhatIsAskedFor) {
    const QByteArray list =
        "/library/sections/1/all?type=1&sort=year%3Adesc&genre=Science%20Fiction%2CWestern&excludeFields=summary";
    const auto films = Get(list, {{"X-Tavu-Container-Start", "1"}, {"X-Tavu-Container-Size", "3"}});
    EXPECT_EQ(Titles(films), QStringList({"Copperline", "Dust Choir", "Neon Harvest"}));
    EXPECT_EQ(films.attribute("size").as_int(), 3);
    EXPECT_EQ(films.attribute("totalSize").as_int(), 7);
    EXPECT_FALSE(films.first_child().attribute("summary"));
    EXPECT_TRUE(films.select_node("Video/Media/Part[@key]"));

    const auto episodes = Get(
        "/library/sections/2/all?type=4&sort=show.titleSort%2Cseason.index%3Adesc%2Cepisode.index&episode.unwatched=1");
    EXPECT_STREQ(episodes.first_child().attribute("grandparentTitle").value(), "Deep Water Mail");
    EXPECT_STREQ(episodes.last_child().attribute("title").value(), "Varne");
    EXPECT_EQ(Get("/library/sections/9/all").name(), std::string());

    const auto folder = Get("/library/sections/3/folder").first_child();  // of the first artist
    EXPECT_EQ(Get(Get(folder.attribute("key").value()).first_child().attribute("key").value()).first_child().name(),
              std::string("Track"));
}

TEST_F(MediaServerTest, RemembersWhatWasWatched) {
    const auto next = [&] {
        return Titles(Get("/hubs?count=40").find_child_by_attribute("hubIdentifier", "home.continue")).first();
    };
    EXPECT_EQ(next(), "The Lower Road");
    const QByteArray key = Find("The Lower Road").mid(18);
    Send("GET", "/:/timeline?ratingKey=" + key + "&time=3100000&duration=3240000&state=playing");
    EXPECT_EQ(next(), "The Keeper’s Log");
    Send("GET", "/:/rate?key=" + key + "&rating=7.5");
    const auto episode = Get("/library/metadata/" + key).first_child();
    EXPECT_STREQ(episode.attribute("userRating").value(), "7.5");
    EXPECT_STREQ(episode.attribute("viewCount").value(), "1");
}

TEST_F(MediaServerTest, PlaysWhatALibraryAddressNames) {
    // The address inside is escaped twice on the wire.
    const auto queue = Get("/playQueues?type=video&continuous=1&uri=library%3A%2F%2Fx%2Fdirectory%2F" +
                               Find("Room Nine").toPercentEncoding().toPercentEncoding(),
                           {}, "POST");
    EXPECT_EQ(queue.attribute("playQueueTotalCount").as_int(), 32);
    const std::string selected = queue.attribute("playQueueSelectedItemID").value();
    EXPECT_STREQ(queue.find_child_by_attribute("playQueueItemID", selected.c_str()).attribute("title").value(),
                 "Room Nine");

    const QByteArray films =
        QByteArray("/library/sections/1/all?director=Noor%20Halloran").toPercentEncoding().toPercentEncoding();
    Get("/playQueues/1?next=1&uri=library%3A%2F%2Fx%2Fdirectory%2F" + films, {}, "PUT");
    Get("/playQueues/1/items/" + QByteArray::fromStdString(selected), {}, "DELETE");
    const QStringList titles = Titles(Get("/playQueues/1"));
    EXPECT_EQ(titles.mid(titles.indexOf("What the Snow Kept"), 4),
              QStringList({"What the Snow Kept", "Bellweather", "The Door in Room Nine", "Eleven Lanterns"}));
}

TEST_F(MediaServerTest, AContinuousQueueGoesOnAfterTheSeason) {
    const QByteArray key = Find("The Lower Road");
    const QByteArray season = Get(key).first_child().attribute("parentRatingKey").value();
    const QByteArray address = "/library/sections/2/all?season.id=" + season;
    const auto create = [&](const QByteArray& continuous) {
        return Get("/playQueues?type=video&continuous=" + continuous + "&key=" + key.toPercentEncoding() +
                       "&uri=library%3A%2F%2Fx%2Fdirectory%2F" + address.toPercentEncoding().toPercentEncoding(),
                   {}, "POST");
    };
    EXPECT_EQ(Titles(create("0")).last(), "Varne");

    const auto queue = create("1");
    const std::string selected = queue.attribute("playQueueSelectedItemID").value();
    EXPECT_STREQ(queue.find_child_by_attribute("playQueueItemID", selected.c_str()).attribute("title").value(),
                 "The Lower Road");
    const auto next = queue.find_child_by_attribute("title", "Varne").next_sibling();
    EXPECT_EQ(next.attribute("parentIndex").as_int(), 3);
    EXPECT_EQ(next.attribute("index").as_int(), 1);
}

TEST_F(MediaServerTest, PlaysWhatWasAddedBeforeTheRest) {
    const auto address = [&](const QByteArray& title) {
        return "&uri=library%3A%2F%2Fx%2Fdirectory%2F" + Find(title).toPercentEncoding().toPercentEncoding();
    };
    const auto entry = [&](const char* title) {
        return QByteArray(
            document.document_element().find_child_by_attribute("title", title).attribute("playQueueItemID").value());
    };
    const QByteArray rainy =
        Get("/playlists/all").find_child_by_attribute("title", "Rainy Sundays").attribute("ratingKey").value();
    const auto created = Get("/playQueues?type=video&playlistID=" + rainy, {}, "POST");
    EXPECT_STREQ(created.last_child().attribute("playlistItemID").value(), "4");
    const QByteArray amber = entry("Amber Hour");

    for (const char* film : {"Auroral", "Brasswing"}) Get("/playQueues/1?next=0" + address(film), {}, "PUT");
    const auto queue = Get("/playQueues/1?next=1" + address("Bellweather"), {}, "PUT");
    EXPECT_EQ(Titles(queue), QStringList({"Above the Tree Line", "Bellweather", "Auroral", "Brasswing",
                                          "Borrowed Light", "Amber Hour", "Overwinter"}));
    EXPECT_EQ(queue.attribute("playQueueLastAddedItemID").value(), entry("Brasswing"));
    EXPECT_EQ(queue.attribute("playQueueVersion").as_int(), 4);

    Send("GET", "/:/timeline?containerKey=%2FplayQueues%2F1&ratingKey=" + Find("Amber Hour").split('/').value(3));
    const auto window = Get("/playQueues/1?center=" + amber + "&window=3");
    EXPECT_EQ(Titles(window), QStringList({"Borrowed Light", "Amber Hour", "Overwinter"}));
    EXPECT_EQ(window.attribute("playQueueSelectedItemID").value(), amber);
    EXPECT_FALSE(window.attribute("playQueueLastAddedItemID"));
    // 3 is an id in the playlist; entries of the play queue have others.
    EXPECT_EQ(Send("DELETE", "/playQueues/1/items/3")->error(), QNetworkReply::ContentNotFoundError);
}

TEST_F(MediaServerTest, KeepsPlaylists) {
    const QByteArray rainy = Get("/playlists/all?type=15&sort=titleSort")
                                 .find_child_by_attribute("title", "Rainy Sundays")
                                 .attribute("key")
                                 .value();
    EXPECT_STREQ(Get(rainy).first_child().attribute("playlistItemID").value(), "1");
    Get(rainy + "/4/move?after=1", {}, "PUT");
    Get(rainy + "/2", {}, "DELETE");
    Send("DELETE", Find("Amber Hour"));
    EXPECT_EQ(Titles(Get(rainy)), QStringList({"Above the Tree Line", "Overwinter"}));

    Get("/playlists?type=video&title=Short+ones&smart=1&uri=library%3A%2F%2Fx%2Fdirectory%2F%252Flibrary%252Fsections"
        "%252F1%252Fall%253Fsort%253Dduration",
        {}, "POST");
    const auto made = Get("/playlists/all").find_child_by_attribute("title", "Short ones");
    EXPECT_EQ(Titles(Get(made.attribute("key").value())).first(), "All the Tall Pines");

    // Made from a list of artists, it has their songs.
    const QByteArray music =
        Get("/library/sections").find_child_by_attribute("type", "artist").attribute("key").value();
    Get("/playlists?type=audio&title=All+songs&smart=1&uri=library%3A%2F%2Fx%2Fdirectory%2F%252Flibrary%252Fsections"
        "%252F" +
            music + "%252Fall%253Ftype%253D8",
        {}, "POST");
    const auto songs = Get("/playlists/all").find_child_by_attribute("title", "All songs");
    const QByteArray items = songs.attribute("key").value(), id = songs.attribute("ratingKey").value();
    EXPECT_EQ(Titles(Get(items)).size(), Titles(Get("/library/sections/" + music + "/all?type=10")).size());
    const auto queue = Get("/playQueues?type=audio&playlistID=" + id, {}, "POST");
    EXPECT_STREQ(queue.first_child().attribute("type").value(), "track");
}

TEST_F(MediaServerTest, SendsPicturesInTheAskedSizeAndPartsOfFiles) {
    const auto film = Get(Find("Amber Hour")).first_child();
    const QByteArray thumb = "http://127.0.0.1:32400" + QByteArray(film.attribute("thumb").value());
    const auto part = film.select_node("Media/Part").node();
    const QByteArray path = part.attribute("key").value(), size = part.attribute("size").value();

    const auto picture =
        Send("GET", "/photo/:/transcode?width=156&height=234&minSize=1&url=" + thumb.toPercentEncoding());
    EXPECT_EQ(QImage::fromData(picture->readAll()).size(), QSize(156, 234));
    EXPECT_EQ(Send("GET", "/photo/:/transcode?width=9&height=9&url=%2Flibrary%2Fpictures%2F..%2Flibrary.xml")->error(),
              QNetworkReply::ContentNotFoundError);

    const auto piece = Send("GET", path, {{"Range", "bytes=1000-1999"}});
    EXPECT_EQ(piece->readAll().size(), 1000);
    EXPECT_EQ(piece->rawHeader("Content-Range"), "bytes 1000-1999/" + size);
}

/// The running time that a stream shows at `second`.
static double Shown(const QUrl& stream, double second) {
    QProcess player;
    player.start("ffmpeg", {"-v", "error", "-ss", QString::number(second), "-i", stream.toString(QUrl::FullyEncoded),
                            "-frames:v", "1", "-f", "image2pipe", "-c:v", "png", "pipe:1"});
    EXPECT_TRUE(player.waitForFinished(-1));
    const auto time = StandIn::ReadClock(QImage::fromData(player.readAllStandardOutput()));
    return time ? double(time->count()) / 1000 : -1;
}

TEST_F(MediaServerTest, FilmsShowTheirRunningTime) {
    const QByteArray key = Find("Overwinter");  // 116 minutes in two parts
    const QByteArray part = Get(key).select_node("Video/Media/Part[2]").node().attribute("key").value();
    const QByteArray plan = "session=1&partIndex=1&videoResolution=320x180&path=" + key.toPercentEncoding();
    const double begin = 58 * 60;
    EXPECT_EQ(Shown(server.Url(part), 1234.4), begin + 1234.4);
    EXPECT_EQ(Shown(server.Url("/video/:/transcode/universal/start.m3u8?" + plan), 1232), begin + 1232);
    EXPECT_EQ(Shown(server.Url("/video/:/transcode/universal/start?offset=600&" + plan), 0), begin + 600);
}

TEST_F(MediaServerTest, ConvertsWholeFilmsForDevices) {
    const QByteArray part = Get(Find("Overwinter")).select_node("Video/Media/Part[2]").node().attribute("key").value();
    const StandIn::MediaServer sample({}, {.convertedFilm = 0});
    const QUrl film = sample.Url("/sync/desk/attic" + part);
    const double begin = 58 * 60;
    for (const double second : {0.0, 1234.4, begin - 1}) EXPECT_EQ(Shown(film, second), begin + second);
    const std::unique_ptr<QNetworkReply> head(client.head(QNetworkRequest(film)));
    EXPECT_TRUE(Eventually([&] { return head->isFinished(); }));
    EXPECT_LT(head->header(QNetworkRequest::ContentLengthHeader).toLongLong(), 100 << 20);
}

TEST_F(MediaServerTest, EndsASessionThatNobodyAsksFor) {
    Async::ManualClock clock;
    const QByteArray key = Find("Overwinter");
    const auto tell = [&] {
        return Get("/:/timeline?state=paused&ratingKey=" + key.split('/').value(3),
                   {{"X-Tavu-Client-Identifier", "player"}});
    };
    Send("GET", "/video/:/transcode/universal/start.m3u8?session=1&X-Tavu-Client-Identifier=player&path=" +
                    key.toPercentEncoding());
    clock.Advance(170s);
    EXPECT_EQ(Send("GET", "/video/:/transcode/universal/ping?session=1")->error(), QNetworkReply::NoError);
    clock.Advance(170s);
    EXPECT_STREQ(tell().child("TranscodeSession").attribute("key").value(), "1");
    clock.Advance(190s);
    EXPECT_EQ(tell().attribute("terminationCode").as_int(), 2004);
}

// The example of README.md.
TEST(StandIn, ServesAnExample) {
    StandIn::MediaServer server;
    server.On("/library/onDeck", HttpAnswer::Xml("<MediaContainer size=\"0\"/>"));  // another answer
    server.Disturb("/hubs", [](HttpAnswer& answer) { answer.cutAfter = 100; });     // trouble on the way
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.encoding = HttpAnswer::Gzip; });

    QNetworkAccessManager client;
    const std::unique_ptr<QNetworkReply> hubs(client.get(QNetworkRequest(server.Url("/hubs?count=40"))));
    EXPECT_TRUE(Eventually([&] { return hubs->isFinished(); }));

    EXPECT_EQ(hubs->error(), QNetworkReply::RemoteHostClosedError);
    EXPECT_EQ(server.Log("/hubs").back().Line(), "GET /hubs?count=40 HTTP/1.1");
}
