#include <Net/Listener/MimeType.h>
#include <Net/Listener/RangedAnswer.h>

#include <gtest/gtest.h>

#include <QTemporaryDir>

using namespace TavuNet;

TEST(RangedAnswer, HoldsWhatTheRequestAsksFor) {
    QByteArray thousand;
    for (int i = 0; i < 1000; ++i) thousand += char(i % 251);
    const struct {
        std::optional<qint64> begin, end;
        int status;
        qint64 first = 0, length = 0;
    } cases[] = {
        {{}, {}, 200, 0, 1000},   {0, 499, 206, 0, 500},    {500, {}, 206, 500, 500}, {900, 2000, 206, 900, 100},
        {{}, 100, 206, 900, 100}, {{}, 5000, 206, 0, 1000}, {{}, 0, 200, 0, 1000},    {999, 999, 206, 999, 1},
        {1000, {}, 416},          {1000, 1001, 416},        {600, 500, 416},
    };
    for (const auto& [begin, end, status, first, length] : cases) {
        const auto answer = AnswerWithRange({.rangeBegin = begin, .rangeEnd = end}, ToDevice(thousand), "a/b");
        EXPECT_EQ(answer.statusCode, status);
        EXPECT_EQ(answer.headers.Get("Content-Length"), QByteArray::number(length));
        EXPECT_EQ(answer.headers.Get("Accept-Ranges"), status == 416 ? "" : "bytes");
        EXPECT_EQ(answer.headers.Get("Content-Range"),
                  status == 206
                      ? "bytes " + QByteArray::number(first) + '-' + QByteArray::number(first + length - 1) + "/1000"
                      : QByteArray());
        if (status != 416) EXPECT_EQ(answer.body->read(length), thousand.mid(first, length));
    }
    EXPECT_EQ(AnswerWithRange({.rangeEnd = 5}, ToDevice({}), "a/b").statusCode, 200) << "the last ones of nothing";
}

TEST(RangedAnswer, ComesFromAFile) {
    const QTemporaryDir folder;
    QFile file(folder.filePath("film.MKV"));
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("hello") == 5);
    file.close();
    const auto answer = AnswerWithFile({.rangeBegin = 1}, file.fileName());
    EXPECT_EQ(answer.headers.Get("Content-Type"), "video/x-matroska");
    EXPECT_EQ(answer.body->readAll(), "ello");
    EXPECT_EQ(AnswerWithFile({}, folder.filePath("gone")).statusCode, 500);
}

TEST(MimeType, KnowsWhatIsInAFileByItsName) {
    using namespace MimeType;
    const struct {
        const char *name, *type, *container;
    } cases[] = {
        {"a.m4v", "video/mp4", "mp4"},     {"a.m4a", "audio/mp4", "m4a"},
        {"a.mpa", "audio/mpeg", "mpeg"},   {"a.aac", "audio/x-aac", ""},
        {"a.qt", "video/quicktime", "qt"}, {"a.b.THM", "image/jpeg", "jpeg"},
        {"a.html", "text/html", ""},       {"a", "", ""},
    };
    for (const auto& [name, type, container] : cases) {
        EXPECT_EQ(MimeTypeFromFilename(name), type) << name;
        EXPECT_EQ(ContainerFromExtension(QString(name).section('.', -1)), container) << name;
    }
}
