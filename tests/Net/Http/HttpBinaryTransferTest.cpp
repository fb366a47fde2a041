#include <Async/Clock.h>
#include <Net/Http/HttpBinaryTransfer.h>
#include <Support/Await.h>
#include <Support/FakeNetwork.h>
#include <Support/HttpServer.h>

#include <QCryptographicHash>
#include <QTemporaryDir>

using namespace std::chrono_literals;
using namespace TavuNet;
using enum BinaryTransferOutcome;

class HttpBinaryTransferTest : public testing::Test {
protected:
    HttpBinaryTransferTest() { server.On("/film", {.body = film}); }

    BinaryTransferOutcome Transfer(const char* path = "/film") {
        const HttpBinaryTransfer transfer{.address = server.Url(path).toString(), .file = file.fileName()};
        return Await(transfer.RunAsync({}));
    }
    void Leave(const QByteArray& content) {
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        file.close();
    }
    bool HasFilm() {
        if (!file.open(QIODevice::ReadOnly)) return false;
        const bool isSame = file.readAll() == film;
        file.close();
        return isSame;
    }
    QByteArray Range() { return server.Log().back().Header("Range"); }

    const QByteArray film = [] {
        QByteArray bytes(3'000'000, 0);
        for (qsizetype i = 0; i < bytes.size(); ++i) bytes[i] = char(i * 7 + i / 251);
        return bytes;
    }();
    const QTemporaryDir folder;
    QFile file{folder.filePath("film.tmp")};
    FakeNetwork network{{.internetConnection = Platform::ConnectionProfile{}}};
    HttpServer server;
};

TEST_F(HttpBinaryTransferTest, AsksOnlyForTheRest) {
    server.Disturb("/film", [](HttpAnswer& answer) { answer.cutAfter = 1'000'000; });
    EXPECT_EQ(Transfer(), NetworkError);
    const qint64 here = file.size();
    EXPECT_GT(here, 0);
    EXPECT_TRUE(Range().isEmpty());

    server.EndDisturbances();
    EXPECT_EQ(Transfer(), Success);
    EXPECT_EQ(Range(), "bytes=" + QByteArray::number(here) + '-');
    EXPECT_TRUE(HasFilm());
}

/// A file with parts of two different films would look complete and even play for a while.
TEST_F(HttpBinaryTransferTest, BeginsAnewWhereTheServerHasNoSuchRest) {
    const std::pair<const char*, HttpAnswer> answers[] = {
        {"knows no ranges", {.status = 203, .body = film}},
        {"has a shorter film", {.status = 416}},
        {"has converted it anew", {.body = film}},
        {"sends another part", {.status = 206, .headers = {{"Content-Range", "bytes 5-9/10"}}, .body = "?????"}}};
    for (const auto& [what, ofPart] : answers) {
        server.On("/film", [this, ofPart = ofPart](const HttpRequest& request) {
            return request.HasHeader("Range") ? ofPart : HttpAnswer{.body = film};
        });
        Leave(film.left(2'000'000).toUpper());
        EXPECT_EQ(Transfer(), Success) << what;
        EXPECT_TRUE(HasFilm()) << what;
    }
}

TEST_F(HttpBinaryTransferTest, TakesNothingForAFilmThatIsNone) {
    HttpServer other({.address = "127.0.0.9"});
    other.On("/film", {.body = film});
    const std::pair<BinaryTransferOutcome, HttpAnswer> answers[] = {
        {ServerError, {.status = 404, .body = "Not found"}},
        {ServerError, {.body = film, .hasLength = false}},  // a broken connection would look like the end
        {ServerError, HttpAnswer::Redirect(other.Url("/film").toEncoded())},
        {NetworkError, {.status = 503}},
        {NetworkError, {.hangsUp = true}},
        {NetworkError, HttpAnswer::Html("<html>Welcome to our hotel</html>")},
        {Success, HttpAnswer::Redirect("/elsewhere")}};
    server.On("/elsewhere", {.body = film});
    for (const auto& [outcome, answer] : answers) {
        server.On("/film", answer);
        Leave({});
        EXPECT_EQ(Transfer(), outcome) << answer.status;
    }
    EXPECT_TRUE(HasFilm());

    network.state.internetConnection.reset();
    EXPECT_EQ(Transfer(), NetworkError);
}

TEST_F(HttpBinaryTransferTest, RefusesAFileOfAnotherSizeBeforeItFillsTheDisk) {
    const HttpBinaryTransfer transfer{
        .address = server.Url("/film").toString(), .file = file.fileName(), .size = film.size() - 1};
    EXPECT_EQ(Await(transfer.RunAsync({})), ServerError);
    EXPECT_EQ(file.size(), 0);
}

TEST_F(HttpBinaryTransferTest, SaysHowFarItIsAndStopsAtOnce) {
    server.Disturb("/film", [](HttpAnswer& answer) { answer.haltAfter = 2'000'000; });
    Leave(film.left(500'000));
    std::stop_source end;
    qint64 last = 0;
    const auto follow = [&](qint64 progress, qint64 size) {
        EXPECT_EQ(size, film.size());
        EXPECT_GT(progress, last);
        last = progress;
        if (progress == 2'500'000) end.request_stop();
    };
    const HttpBinaryTransfer transfer{
        .address = server.Url("/film").toString(), .file = file.fileName(), .progressed = follow};
    EXPECT_EQ(Await(transfer.RunAsync(end.get_token())), Cancelled);
    EXPECT_EQ(file.size(), 2'500'000);
}

TEST_F(HttpBinaryTransferTest, EndsForSomethingMoreUrgentAndGoesOnWhereItWas) {
    Async::ManualClock clock;
    std::optional<BinaryTransferPause> pause(std::in_place);
    EXPECT_EQ(Transfer(), Paused);
    EXPECT_TRUE(server.Log().empty());
    const auto end = BinaryTransferPause::WaitForEndAsync({});
    clock.Advance(1h);
    EXPECT_FALSE(end.IsDone());
    pause.reset();
    clock.Advance(1s);
    Await(end);

    const HttpBinaryTransfer transfer{.address = server.Url("/film").toString(),
                                      .file = file.fileName(),
                                      .progressed = [&](qint64, qint64) { pause.emplace(); }};
    EXPECT_EQ(Await(transfer.RunAsync({})), Paused);
    const qint64 here = file.size();
    EXPECT_GT(here, 0);
    EXPECT_LT(here, film.size());

    pause.reset();
    EXPECT_EQ(Transfer(), Success);
    EXPECT_EQ(Range(), "bytes=" + QByteArray::number(here) + '-');
    EXPECT_TRUE(HasFilm());
}

TEST_F(HttpBinaryTransferTest, TellsAFullDiskFromABadConnection) {
    if (!QFile::exists("/dev/full")) GTEST_SKIP();
    file.setFileName("/dev/full");
    EXPECT_EQ(Transfer(), DiskError);
}
