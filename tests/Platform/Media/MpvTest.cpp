#include <Platform/Media/Mpv.h>
#include <Support/Await.h>
#include <Support/HttpServer.h>

#include <QFile>
#include <QScopeGuard>
#include <QSslConfiguration>
#include <QTcpServer>
#include <QTemporaryDir>

using Platform::Mpv;

namespace {

QByteArray SegmentsAt(const QByteArray& address, const QByteArray& tag = "#EXT-X-VERSION:3") {
    return "#EXTM3U\n" + tag + "\n#EXT-X-TARGETDURATION:9\n#EXTINF:9,\n" + address + "\n#EXT-X-ENDLIST\n";
}

QByteArray DashAt(const QByteArray& address) {
    return "<MPD type='static' mediaPresentationDuration='PT9S' profiles='urn:mpeg:dash:profile:isoff-main:2011'>"
           "<Period duration='PT9S'><AdaptationSet mimeType='video/mp4'><Representation id='1' bandwidth='9'>"
           "<SegmentList duration='9'><SegmentURL media='" +
           address + "'/></SegmentList></Representation></AdaptationSet></Period></MPD>";
}

/// What a media file says must not lead the player to any other place, however the file comes.
TEST(MpvTest, OpensNothingThatAFileNames) {
    QTcpServer stranger;
    ASSERT_TRUE(stranger.listen(QHostAddress("127.0.0.99")));
    const QByteArray place = "127.0.0.99:" + QByteArray::number(stranger.serverPort());
    const QByteArray order = "/x&#13;&#10;FLUSHALL&#13;&#10;";
    const std::map<QByteArray, QByteArray> files = {
        {"dash.mpd", DashAt("http://" + place + order)},
        {"tunnel.mpd", DashAt("httpproxy://" + place + order)},
        {"nested.mpd", DashAt("dash.mpd")},
        {"concat-dash.flac", "ffconcat version 1.0\nfile dash.mpd\n"},
        {"concat-tunnel.mp3", "ffconcat version 1.0\nfile tunnel.mpd\n"},
        {"list.m3u", "#EXTM3U\nhttp://" + place + "/x.mp3\n"},
        {"chapters.edl", "# mpv EDL v0\nhttp://" + place + "/x.mp3\n"},
        {"call.mp4", "v=0\ns=x\nc=IN IP4 127.0.0.99\nt=0 0\nm=audio 5004 RTP/AVP 0\n"},  // would wait on a port
        {"film.m3u8", SegmentsAt("http://" + place + "/x.ts")},
        {"tunnel.m3u8", SegmentsAt("httpproxy://" + place + "/x.ts")},
        {"key.m3u8", SegmentsAt("x.ts", "#EXT-X-KEY:METHOD=AES-128,URI=\"http://" + place + "/key\"")},
        {"nested.m3u8", SegmentsAt("dash.mpd")},
        {"concat.m3u8", SegmentsAt("concat-dash.flac")},
    };

    const QSslConfiguration before = QSslConfiguration::defaultConfiguration();
    const auto restore = qScopeGuard([&] {
        QSslConfiguration::setDefaultConfiguration(before);
        qunsetenv("NO_PROXY");
    });
    QSslConfiguration trust = before;
    trust.addCaCertificates(HttpServer::Authority());
    QSslConfiguration::setDefaultConfiguration(trust);
    qputenv("no_proxy", "*");
    Platform::HideProxyExceptionsFromPlayers();

    HttpServer open({.address = "127.0.0.2"}), secure({.address = "127.0.0.4", .isSecure = true});
    const QTemporaryDir folder;
    for (const auto& [name, text] : files) {
        for (HttpServer* server : {&open, &secure}) server->On('/' + name, HttpAnswer{.body = text});
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(text) == text.size());
    }

    const auto mpv =
        Await(Mpv::StartAsync({{"vo", "null"}, {"ao", "null"}, {"tls-ca-file", HttpServer::Authority().toUtf8()}}));
    int ends = 0;
    QObject::connect(mpv.get(), &Mpv::eventReceived,
                     [&](const mpv_event& event) { ends += event.event_id == MPV_EVENT_END_FILE; });
    for (const auto& [name, text] : files) {
        for (const QUrl& address :
             {open.Url('/' + name), secure.Url('/' + name), QUrl::fromLocalFile(folder.filePath(name))}) {
            mpv->Load(address, {}, {});
            const auto isOver = [&, before = ends] {
                while (stranger.hasPendingConnections()) {
                    ADD_FAILURE() << address.toString().toStdString();
                    delete stranger.nextPendingConnection();
                }
                return ends > before;
            };
            ASSERT_TRUE(Eventually(isOver));
        }
        for (const HttpServer* server : {&open, &secure})
            EXPECT_FALSE(server->Log('/' + name).empty()) << name.toStdString();
    }
}

/// So the sound does not pause between two songs, whether they are copies on this device or not.
TEST(MpvTest, BeginsTheNextFileByItself) {
    const auto number = [](quint32 value) { return QByteArray(reinterpret_cast<const char*>(&value), 4); };
    constexpr quint32 rate = 8000, size = rate / 4;
    const QByteArray sound = "RIFF" + number(36 + size) + "WAVEfmt " + number(16) + QByteArray("\1\0\1\0", 4) +
                             number(rate) + number(rate) + QByteArray("\1\0\x8\0", 4) + "data" + number(size) +
                             QByteArray(size, '\x80');
    HttpServer attic({.address = "127.0.0.2"}), cellar({.address = "127.0.0.4"});
    for (HttpServer* server : {&attic, &cellar}) server->On("/*", HttpAnswer{.body = sound});
    const QTemporaryDir folder;
    QFile copy(folder.filePath("copy, 100% [1].wav"));
    ASSERT_TRUE(copy.open(QIODevice::WriteOnly) && copy.write(sound) > 0);
    copy.close();

    const QUrl here = QUrl::fromLocalFile(copy.fileName()), first = attic.Url("/1.wav"), second = attic.Url("/2.wav");
    const struct {
        QUrl present, next;
        bool isPossible = true;
    } cases[] = {{here, here}, {here, first}, {first, here}, {first, second}, {first, cellar.Url("/1.wav"), false}};
    const auto mpv = Await(Mpv::StartAsync({{"vo", "null"}, {"ao", "null"}}));
    int ends = 0;
    QObject::connect(mpv.get(), &Mpv::eventReceived, [&](const mpv_event& event) {
        if (event.event_id != MPV_EVENT_END_FILE) return;
        EXPECT_EQ(static_cast<mpv_event_end_file*>(event.data)->reason, MPV_END_FILE_REASON_EOF);
        ++ends;
    });
    const Platform::Route route{.mayResolveTo = [](const QHostAddress&) { return true; }};
    for (const auto& [present, next, isPossible] : cases) {
        mpv->Load(present, route, {});
        EXPECT_EQ(mpv->Append(next, route, present) > 0, isPossible) << next.toString().toStdString();
        EXPECT_TRUE(Eventually([&, count = isPossible ? 2 : 1] { return ends == count; }))
            << present.toString().toStdString() << ", " << next.toString().toStdString();
        ends = 0;
    }
}

TEST(MpvTest, GivesUpOnAFileThatNeverBegins) {
    constexpr int size = 1 << 20;
    const QByteArray length("\0\x40\0\x0a", 4), frameLength("\0\x40\0\0", 4);  // seven bits in each byte
    HttpServer server;
    server.On("/song.mp3", HttpAnswer{.body = "ID3\4" + QByteArray(2, 0) + length + "PRIV" + frameLength +
                                              QByteArray(2, 0) + "x" + QByteArray(size - 1, 0),
                                      .isEndless = true});
    const auto mpv = Await(Mpv::StartAsync({{"vo", "null"}, {"ao", "null"}}));
    std::optional<mpv_event_end_file> end;
    QObject::connect(mpv.get(), &Mpv::eventReceived, [&](const mpv_event& event) {
        if (event.event_id == MPV_EVENT_END_FILE) end = *static_cast<mpv_event_end_file*>(event.data);
    });
    mpv->Load(server.Url("/song.mp3"), {}, {});
    ASSERT_TRUE(Eventually([&] { return end.has_value(); }));
    EXPECT_EQ(end->reason, MPV_END_FILE_REASON_ERROR);
}

}  // namespace
