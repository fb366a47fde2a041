#include <App/Views/Video/Playback/MpvVideoPlayer.h>
#include <App/Views/Video/Playback/VideoPicture.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuServerManager.h>
#include <StandIn/FilmClock.h>
#include <StandIn/MediaServer.h>
#include <StandIn/Studio.h>
#include <Support/Await.h>
#include <Support/FakeNetwork.h>

#include <QFontMetricsF>
#include <QHostInfo>
#include <QProcess>
#include <QQuickWindow>
#include <QScopeGuard>
#include <QSslConfiguration>
#include <QTemporaryDir>

using namespace std::chrono_literals;
using namespace Tavu;

namespace {

const QByteArray film = "/library/parts/400/file.mkv";
constexpr auto filmLength = 6720s;
const char* const conversion = "/video/:/transcode/universal/start.m3u8?session=1&path=%2Flibrary%2Fmetadata%2F4";

/// The real player in a window.
struct Cinema {
    Cinema() {
        window.resize(640, 360);
        picture.setSize(window.size());
        picture.SetPlayer(player.get());
        window.show();
        const auto note = [&](auto signal, const char* name) {
            QObject::connect(player.get(), signal, &window, [this, name] { events += name; });
        };
        note(&VideoPlayer::opened, "opened");
        note(&VideoPlayer::started, "started");
        note(&VideoPlayer::ended, "ended");
        QObject::connect(player.get(), &VideoPlayer::failed, &window, [this](const PlayerError& error) {
            events += error.Message();
            failure = error.cause;
        });
    }

    bool Emits(const QString& event) {
        const bool isThere =
            Eventually([&] { return events.contains(event) || player->State() == PlayerState::Closed; });
        return isThere && events.contains(event);
    }
    /// Whether the picture shows this running time.
    bool Shows(std::chrono::milliseconds time) {
        return Eventually([&] { return StandIn::ReadClock(window.grabWindow()) == time; });
    }

    // Without a sound card, and without a cache, because the stand-in server makes a film only as it is read.
    std::shared_ptr<MpvVideoPlayer> player =
        MpvVideoPlayer::Make({{"ao", "null"}, {"cache", "no"}, {"tls-ca-file", HttpServer::Authority().toUtf8()}});
    QQuickWindow window;
    VideoPicture picture{window.contentItem()};
    QStringList events;
    std::optional<PlayerError::Cause> failure;
};

struct MpvVideoPlayerTest : testing::Test {
    MpvVideoPlayerTest() { qputenv("http_proxy", "http://127.0.0.1:1"); }  // not used in the home network
    ~MpvVideoPlayerTest() override { qunsetenv("http_proxy"); }

    StandIn::MediaServer server;
};

TEST_F(MpvVideoPlayerTest, WaitsAtItsPositionAndPlaysFromThere) {
    Cinema cinema;
    VideoPlayer& player = *cinema.player;
    player.Open({.address = server.Url(film), .startPosition = 754s});
    EXPECT_EQ(player.State(), PlayerState::Opening);
    ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
    EXPECT_EQ(cinema.events, (QStringList{"opened", "started"}));
    EXPECT_EQ(player.State(), PlayerState::Paused);
    EXPECT_EQ(player.Duration(), filmLength);
    EXPECT_TRUE(player.CanSeek());
    EXPECT_TRUE(cinema.Shows(754s));

    const auto overtaken = player.SeekAsync(100s), last = player.SeekAsync(757s + 400ms);
    EXPECT_FALSE(Await(overtaken));
    EXPECT_TRUE(Await(last));
    EXPECT_TRUE(cinema.Shows(757s + 400ms));

    player.Play();
    EXPECT_EQ(player.State(), PlayerState::Playing);
    EXPECT_TRUE(Eventually([&] { return player.Position() > 758s; }));
    player.Stop();
    EXPECT_EQ(player.State(), PlayerState::Stopped);
}

TEST_F(MpvVideoPlayerTest, KeepsTransfersWaitingWhileItOpensAndNotWhenPausedOrStopped) {
    Cinema cinema;
    server.Disturb(film, [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    cinema.player->Open({.address = server.Url(film)});
    EXPECT_TRUE(TavuNet::BinaryTransferPause::IsWanted());
    cinema.player->Stop();
    EXPECT_FALSE(TavuNet::BinaryTransferPause::IsWanted());

    cinema.player->Open({.address = server.Url(film)});
    EXPECT_TRUE(TavuNet::BinaryTransferPause::IsWanted());
    server.Release();
    ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
    EXPECT_EQ(cinema.player->State(), PlayerState::Paused);
    EXPECT_FALSE(TavuNet::BinaryTransferPause::IsWanted());
}

TEST_F(MpvVideoPlayerTest, GoesWhereItWasSentWhileItOpened) {
    Cinema cinema;
    cinema.player->Open({.address = server.Url(film), .startPosition = 754s});
    EXPECT_TRUE(cinema.player->CanSeek());
    const auto seek = cinema.player->SeekAsync(100s);
    ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
    EXPECT_EQ(cinema.player->Position(), 100s);
    EXPECT_TRUE(Await(seek));
    EXPECT_TRUE(cinema.Shows(100s));
}

TEST_F(MpvVideoPlayerTest, TurnsWhatAPhoneHasFilmed) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("turned.mp4"), lying = folder.filePath("lying.mp4");
    const QString picture = "color=red:s=64x64,pad=128:64:0:0:blue";
    QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", picture, "-t", "1", lying});
    QProcess::execute("ffmpeg", {"-v", "error", "-i", lying, "-c", "copy", "-metadata:s:v", "rotate=270", file});
    const QString cover = folder.filePath("cover.png"), covered = folder.filePath("covered.mp4");
    QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "color=green:s=64x64", "-frames:v", "1", cover});
    QProcess::execute("ffmpeg", {"-v", "error", "-i", file, "-i", cover, "-map", "0", "-map", "1", "-c", "copy",
                                 "-disposition:v:1", "attached_pic", covered});
    for (const QString& film : {file, covered}) {
        server.On("/turned.mp4", HttpAnswer{.file = film});
        Cinema cinema;
        cinema.player->Open({.address = server.Url("/turned.mp4")});
        ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
        EXPECT_TRUE(Eventually([&] {
            const QImage shown = cinema.window.grabWindow();
            const QColor top = shown.pixelColor(shown.width() / 2, 20);
            const QColor bottom = shown.pixelColor(shown.width() / 2, shown.height() - 20);
            return top.red() > 200 && top.blue() < 50 && bottom.blue() > 200;
        })) << film.toStdString();
    }
}

TEST_F(MpvVideoPlayerTest, ShowsHdrInItsBrightness) {
    const QTemporaryDir folder;
    for (const char* transfer : {"smpte2084", "arib-std-b67"}) {
        const QString file = folder.filePath(transfer) + ".mp4";
        QProcess::execute("ffmpeg",
                          {"-v", "error", "-f", "lavfi", "-i", "color=gray:s=64x36:d=2", "-pix_fmt", "yuv420p10",
                           "-color_trc", transfer, "-color_primaries", "bt2020", "-colorspace", "bt2020nc", file});
        Cinema cinema;
        cinema.player->Open({.address = QUrl::fromLocalFile(file)});
        ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
        int lightness = 0;
        EXPECT_TRUE(Eventually([&] {
            lightness = cinema.window.grabWindow().pixelColor(320, 180).lightness();
            return lightness > 100 && lightness < 180;
        })) << transfer
            << lightness;
    }
}

/// Each picture of a television recording consists of two half pictures, which follow each other in time.
TEST_F(MpvVideoPlayerTest, CombinesHalfPictures) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("recording.ts");
    const QString bar =
        "nullsrc=s=640x360:r=50:d=9,format=gray,geq='255*lt(mod(X-N*20,640),320)',interlace,format=yuv420p";
    QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", bar, "-c:v", "mpeg2video", "-q:v", "2", "-flags",
                                 "+ildct+ilme", file});
    Cinema cinema;
    cinema.player->Open({.address = QUrl::fromLocalFile(file)});
    ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
    cinema.player->Play();
    for (const auto time : {1s, 2s, 3s, 4s}) {
        ASSERT_TRUE(Eventually([&] { return cinema.player->Position() > time; }));
        const QImage shown = cinema.window.grabWindow();
        int combs = 0;  // in the film, all lines are alike
        for (int x = 0; x < shown.width(); ++x)
            combs += std::abs(shown.pixelColor(x, 180).lightness() - shown.pixelColor(x, 181).lightness()) > 100;
        EXPECT_EQ(combs, 0);
    }
}

TEST_F(MpvVideoPlayerTest, EndsWithTheFilm) {
    Cinema cinema;
    cinema.player->Open({.address = server.Url(film), .startPosition = filmLength - 1s});
    ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
    cinema.player->Play();
    EXPECT_TRUE(cinema.Emits("ended"));
    EXPECT_EQ(cinema.player->State(), PlayerState::Stopped);
}

TEST_F(MpvVideoPlayerTest, PlaysTheSoundThatWasAskedFor) {
    Cinema cinema;
    VideoPlayer& player = *cinema.player;
    player.Open({.address = server.Url("/library/parts/1800/file.mkv"),
                 .audioTracks = {{.name = "6 channels", .streamIndex = 1}, {.name = "Stereo", .streamIndex = 2}},
                 .audioTrack = 1});
    ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
    EXPECT_TRUE(Eventually([&] { return player.SelectedAudioTrack() == 1; }));
    player.SelectAudioTrack(0);
    EXPECT_TRUE(Eventually([&] { return player.SelectedAudioTrack() == 0; }));
}

TEST_F(MpvVideoPlayerTest, PlaysAFilmThatHasOnlySound) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("sound.mp4");
    QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "sine=d=9", file});
    Cinema cinema;
    cinema.player->Open({.address = QUrl::fromLocalFile(file)});
    ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
    cinema.player->Play();
    EXPECT_TRUE(Eventually([&] { return cinema.player->Position() > 1s; }));
}

/// A black film with subtitles in two formats, and what the player makes of them.
struct MpvSubtitlesTest : MpvVideoPlayerTest {
    static constexpr int asText = 1, asDrawing = 2;

    void SetUp() override {
        QFile lines(text);
        ASSERT_TRUE(lines.open(QIODevice::WriteOnly) && lines.write("1\n00:00:00,000 --> 00:00:09,000\nHH\n") > 0);
        lines.close();
        QProcess::execute(
            "ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "color=black:s=320x180:d=9", "-i", text, "-map", "0", "-map",
                       "1", "-map", "1", "-c:s:0", "srt", "-c:s:1", "ass", folder.filePath("film.mkv")});
        QObject::connect(cinema.player.get(), &VideoPlayer::subtitleTextChanged, &cinema.window,
                         [this](const QString& each) { read = each; });
    }
    void Open(int subtitles) {
        cinema.events.clear();
        cinema.player->Open({.address = QUrl::fromLocalFile(folder.filePath("film.mkv")), .subtitles = subtitles});
        ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
    }
    /// The rows of the window in which letters are drawn.
    std::pair<int, int> Rows() {
        const QImage shown = cinema.window.grabWindow();
        std::pair rows(-1, -1);
        for (int y = 0; y < shown.height(); ++y) {
            bool isText = false;
            for (int x = 0; x < shown.width(); ++x) isText |= shown.pixelColor(x, y).lightness() > 128;
            if (isText && rows.first < 0) rows.first = y;
            if (isText) rows.second = y + 1;
        }
        return rows;
    }
    bool HasDrawing() { return Rows().first >= 0; }

    const EventManager events;
    const std::shared_ptr<Preferences> preferences = Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
    const QTemporaryDir folder;
    const QString text = folder.filePath("text.srt");
    Cinema cinema;
    QString read;
};

TEST_F(MpvSubtitlesTest, AreReadForThePageUnlessTheyHaveAFormOfTheirOwn) {
    for (int times = 0; times < 2; ++times) {
        Open(asText);
        EXPECT_TRUE(Eventually([&] { return read == "HH"; }));
        EXPECT_FALSE(HasDrawing());
        Open(asDrawing);
        EXPECT_TRUE(Eventually([&] { return HasDrawing(); }));
        EXPECT_EQ(read, "");
        cinema.player->SelectSubtitles({});
        EXPECT_TRUE(Eventually([&] { return !HasDrawing(); }));
        cinema.player->ShowSubtitles(text);
        EXPECT_TRUE(Eventually([&] { return read == "HH"; }));
        EXPECT_FALSE(HasDrawing());
        cinema.player->SelectSubtitles({});
        EXPECT_TRUE(Eventually([&] { return read == ""; }));
    }
}

TEST_F(MpvSubtitlesTest, AreDrawnAboveTheControlsAndAsLargeAsText) {
    preferences->SubtitleSize.Set(250);
    Open(asDrawing);
    const auto height = [&] { return (Rows().second - Rows().first) / cinema.window.devicePixelRatio(); };
    for (const int size : {250, 100, 160}) {
        preferences->SubtitleSize.Set(size);
        QFont font;
        font.setPixelSize(cinema.window.height() * 5 * size / 10000);
        const double expected = QFontMetricsF(font).capHeight();
        EXPECT_TRUE(Eventually([&] { return std::abs(height() - expected) <= 1 + expected * 0.25; }))
            << size << ": " << height() << " instead of " << expected;
    }
    const int usual = Rows().second, end = cinema.window.grabWindow().height();
    cinema.picture.SetCoveredPart(0.3);
    EXPECT_TRUE(Eventually([&] { return HasDrawing() && Rows().second <= end * 0.7; })) << "while the film is paused";
    cinema.picture.SetCoveredPart(0);
    EXPECT_TRUE(Eventually([&] { return Rows().second == usual; }));
}

TEST_F(MpvVideoPlayerTest, SaysWhyAFileDoesNotPlay) {
    server.On("/refused", HttpAnswer{.status = 400});
    server.On("/broken", HttpAnswer{.status = 503});
    server.On("/empty", HttpAnswer{.status = 416});  // no byte can be sent
    server.On("/garbage", HttpAnswer{.body = QByteArray(100'000, '?')});
    server.Disturb("/video/:/transcode/universal/session/**", [](HttpAnswer& answer) { answer.status = 503; });
    server.On("/list", HttpAnswer{.body = "#EXTM3U\n#EXTINF:10,\n" + server.Url(film).toEncoded() + "\n"});
    server.On("/elsewhere", HttpAnswer::Redirect(server.Url(film).toEncoded()));

    Cinema cinema;
    using enum PlayerError::Cause;
    const struct {
        const char* target;
        PlayerError::Cause error;
    } files[] = {{"/nothing", FileNotFound},    {"/refused", Refused},       {"/broken", ConnectionLost},
                 {conversion, ConnectionLost},  {"/garbage", UnknownFormat}, {"/list", UnknownFormat},
                 {"/elsewhere", UnknownFormat}, {"/empty", UnknownFormat}};
    for (const auto& [target, error] : files) {
        cinema.events.clear();
        cinema.player->Open({.address = server.Url(target)});
        ASSERT_TRUE(Eventually([&] { return !cinema.events.isEmpty(); })) << target;
        EXPECT_EQ(cinema.failure, error) << target << ' ' << cinema.events.first().toStdString();
        EXPECT_EQ(cinema.player->State(), PlayerState::Closed) << target;
    }
    for (const HttpRequest& request : server.Log(film))
        EXPECT_NE(request.Header("User-Agent"), "libmpv") << "the player followed a server to another address";
}

TEST_F(MpvVideoPlayerTest, FollowsAListToItsOwnServerOnly) {
    const HttpServer other({.address = "127.0.0.99"});
    const auto answerWithList = [&](const QByteArray& piece) {
        server.On("/film.m3u8", HttpAnswer{.headers = {{"Content-Type", "application/vnd.apple.mpegurl"}},
                                           .body = "#EXTM3U\n#EXT-X-TARGETDURATION:10\n#EXTINF:10,\n" + piece +
                                                   "\n#EXT-X-ENDLIST\n"});
    };
    server.On("/piece.ts", HttpAnswer{.status = 404});
    Cinema cinema;
    answerWithList("/piece.ts");
    cinema.player->Open({.address = server.Url("/film.m3u8?token=1")});
    EXPECT_TRUE(Eventually([&] { return !server.Log("/piece.ts").empty(); }));
    EXPECT_EQ(server.Log("/film.m3u8").back().target, "/film.m3u8?token=1");

    cinema.events.clear();
    answerWithList(other.Url("/piece.ts").toEncoded());
    cinema.player->Open({.address = server.Url("/film.m3u8")});
    EXPECT_TRUE(Eventually([&] { return !cinema.events.isEmpty(); }));
    EXPECT_TRUE(other.Log().empty());
}

TEST_F(MpvVideoPlayerTest, GoesToTheAddressInASecureNameWhenTheCertificateIsForIt) {
    TavuNet::SetSecureDirectHostSuffix(".direct.example");
    StandIn::MediaServer secure({.address = "127.0.0.4", .isSecure = true});
    QSslConfiguration trust = QSslConfiguration::defaultConfiguration();
    const auto restore = qScopeGuard([before = trust] { QSslConfiguration::setDefaultConfiguration(before); });
    trust.addCaCertificates(HttpServer::Authority());
    QSslConfiguration::setDefaultConfiguration(trust);
    const auto named = [&](const char* host, const QByteArray& target) {
        QUrl address = secure.Url(target);
        address.setHost(host);
        return address;
    };
    for (const QByteArray& target : {film, QByteArray(conversion)}) {
        Cinema cinema;
        cinema.player->Open({.address = named("127-0-0-4.attic.direct.example", target)});
        EXPECT_TRUE(cinema.Emits("started")) << target.toStdString() << cinema.events.join(' ').toStdString();
        EXPECT_TRUE(cinema.Shows(0s));
        cinema.player->Stop();

        secure.ClearLog();
        cinema.events.clear();
        cinema.player->Open({.address = named("127-0-0-4.cabin.direct.example", target)});
        EXPECT_TRUE(Eventually([&] { return !cinema.events.isEmpty(); }));
        EXPECT_EQ(cinema.player->State(), PlayerState::Closed) << "the certificate is for another server";
        EXPECT_TRUE(secure.Log(QString::fromLatin1(target.left(target.indexOf('?')))).empty());
    }
}

/// The owner of a domain can let a name resolve to another address after we have checked it.
TEST_F(MpvVideoPlayerTest, FollowsNoUnknownNameToThisMachine) {
    const QString name = QHostInfo::localHostName();
    const auto addresses = QHostInfo::fromName(name).addresses();
    if (addresses.isEmpty()) GTEST_SKIP() << "This machine does not know its own name";
    StandIn::MediaServer here({.address = addresses.first().toString()});
    QUrl address = here.Url(film);
    address.setHost(name);
    Cinema cinema;
    cinema.player->Open({.address = address});
    EXPECT_FALSE(cinema.Emits("started"));
    EXPECT_TRUE(here.Log().empty());

    const FakeNetwork network({.hostNames = {name}});
    cinema.player->Open({.address = address});
    EXPECT_TRUE(cinema.Emits("started")) << "the name is one that this machine has given itself";
}

TEST_F(MpvVideoPlayerTest, FindsItsPlaceInAFilmBehindADoubtfulName) {
    const auto mpv = Await(Platform::Mpv::StartAsync({{"vo", "null"}, {"ao", "null"}}));
    double position = 0;
    QObject::connect(mpv.get(), &Platform::Mpv::eventReceived, [&](const mpv_event& event) {
        if (event.event_id == MPV_EVENT_PROPERTY_CHANGE) position = Platform::Mpv::Value(event).toDouble();
    });
    mpv->Observe("time-pos");
    QList<QHostAddress> addresses;
    const auto judge = [&](const QHostAddress& address) {
        addresses += address;
        return true;
    };
    mpv->Load(server.Url(film), {.mayResolveTo = judge}, {{"start", "754"}});
    EXPECT_TRUE(Eventually([&] { return position > 754; }));
    EXPECT_GE(addresses.size(), qsizetype(server.Log(film).size())) << "the address of each request is checked";
}

TEST_F(MpvVideoPlayerTest, TakesALostConnectionForAFailure) {
    const auto isGone = std::make_shared<std::atomic<bool>>(false);
    server.Disturb(film, [isGone](HttpAnswer& answer) {
        answer.cutAfter = 6'000'000;
        answer.hangsUp = *isGone;
    });
    Cinema cinema;
    cinema.player->Open({.address = server.Url(film)});
    ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
    *isGone = true;
    const auto seek = cinema.player->SeekAsync(60s);
    ASSERT_TRUE(Eventually([&] { return cinema.events.size() > 2; }));
    EXPECT_EQ(cinema.failure, PlayerError::Cause::ConnectionLost);
}

TEST_F(MpvVideoPlayerTest, SendsNoTokenToAStrangerWhoHasTakenTheServersAddress) {
    Async::ManualClock clock;
    TavuNet::TavuServerManager manager;
    const auto attic = std::make_shared<TavuNet::TavuServer>(server.Identifier());
    const auto connection = std::make_shared<TavuNet::TavuConnection>(server.Url());
    connection->accessToken = "secret";
    attic->AddOrReplaceConnection(connection);
    manager.AddServer(attic);
    Cinema cinema;
    cinema.player->Open({.address = server.Url(film + "?X-Tavu-Token=secret")});
    ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
    EXPECT_TRUE(Await(cinema.player->SeekAsync(60s)));
    EXPECT_FALSE(server.Tokens().empty());

    server.On("/identity", HttpAnswer::Xml("<MediaContainer machineIdentifier='stranger'/>"));
    clock.Advance(6s);  // until the server has to prove again who it is
    server.ClearLog();
    const auto seek = cinema.player->SeekAsync(90min);
    ASSERT_TRUE(Eventually([&] { return cinema.events.size() > 2; }));
    EXPECT_EQ(cinema.failure, PlayerError::Cause::ConnectionLost);
    EXPECT_TRUE(server.Tokens().empty());
}

TEST_F(MpvVideoPlayerTest, EndsWhereAFileOnThisDeviceBreaksOff) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("film.mkv");
    QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "testsrc=s=64x64:r=5", "-t", "60", file});
    ASSERT_TRUE(QFile::resize(file, QFileInfo(file).size() / 2));
    Cinema cinema;
    cinema.player->Open({.address = QUrl::fromLocalFile(file)});
    ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
    cinema.player->Play();
    const auto seek = cinema.player->SeekAsync(50s);
    EXPECT_TRUE(cinema.Emits("ended")) << cinema.events.join(' ').toStdString();
}

TEST_F(MpvVideoPlayerTest, BlamesNoFileWhenItsServerGoesWhileItOpens) {
    const auto isGone = std::make_shared<std::atomic<bool>>(false);
    server.Disturb(film, [isGone](HttpAnswer& answer) {
        answer.cutAfter = 30'000;
        answer.hangsUp = isGone->exchange(true);
    });
    Cinema cinema;
    cinema.player->Open({.address = server.Url(film)});
    ASSERT_TRUE(Eventually([&] { return cinema.player->State() == PlayerState::Closed; }));
    ASSERT_EQ(cinema.events.size(), 2) << cinema.events.join(' ').toStdString();
    EXPECT_EQ(cinema.failure, PlayerError::Cause::ServerNotFound);
}

TEST_F(MpvVideoPlayerTest, PlaysEachPieceOfAServerThatKeepsItsConnections) {
    server.Disturb("/video/**", [](HttpAnswer& answer) { answer.staysConnected = true; });
    Cinema cinema;
    constexpr auto end = StandIn::Studio::pieceDuration;
    cinema.player->Open({.address = server.Url(conversion), .startPosition = end - 1s});
    ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
    cinema.player->Play();
    EXPECT_TRUE(Eventually([&] { return cinema.player->Position() > end + 1s || cinema.events.size() > 2; }));
    EXPECT_EQ(cinema.events.size(), 2) << cinema.events.join(' ').toStdString();
}

TEST_F(MpvVideoPlayerTest, LeavesNothingOutWhenAPieceIsMissing) {
    Cinema music;  // libmpv passes on the log of its file reader only to its first player
    music.player->Open({.address = server.Url(film)});
    ASSERT_TRUE(music.Emits("started")) << music.events.join(' ').toStdString();

    const auto isLost = [](HttpAnswer& answer) { answer.status = 503; };
    const QString pieces = "/video/:/transcode/universal/session/*/base/";
    server.Disturb(pieces + "1.ts", isLost);
    server.Disturb(pieces + "2.ts", isLost);
    Cinema cinema;
    const auto playFrom = [&](std::chrono::milliseconds position) {
        cinema.events.clear();
        cinema.player->Open({.address = server.Url(conversion), .startPosition = position});
        ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
        cinema.player->Play();
    };
    constexpr auto end = StandIn::Studio::pieceDuration;
    std::chrono::milliseconds place = end - 1s;
    for (int failures = 0; failures < 2; ++failures) {
        playFrom(place);
        ASSERT_TRUE(Eventually([&] { return cinema.events.size() > 2; }));
        EXPECT_EQ(cinema.failure, PlayerError::Cause::ConnectionLost);
        place = cinema.player->Position();
        EXPECT_LE(place, end) << "the film resumes at the gap";
        EXPECT_LE(StandIn::ReadClock(cinema.window.grabWindow()), end) << "no picture from behind the gap is shown";
        server.EndDisturbances();
        server.Disturb(pieces + "1.ts", isLost);  // the segment after it is back
    }
    playFrom(place);
    const auto hasLeapt = [&] { return cinema.player->Position() >= 2 * end || cinema.events.size() > 2; };
    EXPECT_TRUE(Eventually(hasLeapt));
    EXPECT_EQ(cinema.events.size(), 2) << "when the segment is missing again, it is skipped";
    EXPECT_TRUE(Eventually([&] { return cinema.player->Position() < 3 * end - 1s; })) << "but not the segment after it";

    place = end - 4s;
    EXPECT_TRUE(Await(cinema.player->SeekAsync(place)));
    EXPECT_TRUE(Eventually([&] {
        EXPECT_GE(cinema.player->Position(), place) << "nothing is played twice";
        place = cinema.player->Position();
        return hasLeapt();
    }));
    EXPECT_EQ(cinema.events.size(), 2) << "a known gap is no failure";
}

TEST_F(MpvVideoPlayerTest, TakesMissingFirstPiecesForAFailure) {
    server.Disturb("/video/:/transcode/universal/session/*/base/0.ts", [](HttpAnswer& answer) { answer.status = 503; });
    Cinema cinema;
    cinema.player->Open({.address = server.Url(conversion), .startPosition = 754s});
    ASSERT_FALSE(cinema.Emits("ended"));
    EXPECT_EQ(cinema.failure, PlayerError::Cause::ConnectionLost);
}

TEST_F(MpvVideoPlayerTest, TakesARefusedSeekForAFailure) {
    Cinema cinema;
    cinema.player->Open({.address = server.Url(film)});
    ASSERT_TRUE(cinema.Emits("started")) << cinema.events.join(' ').toStdString();
    server.Disturb(film, [](HttpAnswer& answer) { answer.status = 503; });
    cinema.player->Play();
    EXPECT_FALSE(Await(cinema.player->SeekAsync(50min)));
    ASSERT_EQ(cinema.events.size(), 3);
    EXPECT_EQ(cinema.failure, PlayerError::Cause::ConnectionLost);
}

TEST_F(MpvVideoPlayerTest, IsLeftAtAnyTime) {
    for (const char* event : {"", "", "opened", "started"}) {
        Cinema cinema;
        cinema.player->Open({.address = server.Url(film), .startPosition = 20s});
        if (*event) EXPECT_TRUE(cinema.Emits(event));
        cinema.player->Play();
    }
}

}  // namespace
