#include <App/Views/Video/Playback/WebVttReader.h>
#include <Net/TavuException.h>

#include <gtest/gtest.h>

using namespace std::chrono_literals;
using namespace Tavu;

namespace {

QStringList Describe(const std::vector<SubtitleCue>& cues) {
    QStringList lines;
    for (const SubtitleCue& cue : cues)
        lines += QStringLiteral("%1-%2 %3").arg(cue.begin.count()).arg(cue.end.count()).arg(cue.text);
    return lines;
}

const QByteArray document =
    "\xEF\xBB\xBFWEBVTT - Low Tide\n\n"
    "STYLE\n::cue { color: red }\n\n"
    "00:01.000 --> 00:02.500 line:0 align:start\n<v Bram><i>Law</i> &amp; &lt;order&gt;</v>\nSecond line\n\n"
    "NOTE nobody reads this\n\n\n"
    "intro\n01:00:00.000 --> 01:00:01.000\n\xE6\x98\xA0\xE7\x94\xBB\n\n"
    "00:00:04.000 --> 00:00:05.000\nThe last";

}  // namespace

TEST(WebVttReader, ReadsADocumentThatGrows) {
    const QStringList texts{"1000-2500 Law & <order>\nSecond line",
                            QString::fromUtf8("3600000-3601000 \xE6\x98\xA0\xE7\x94\xBB")};
    for (const bool hasCarriageReturns : {false, true}) {
        const QByteArray bytes = hasCarriageReturns ? QByteArray(document).replace("\n", "\r\n") : document;
        for (const int size : {1, 7, 10'000}) {
            WebVttReader reader;
            QStringList lines;
            for (int i = 0; i < bytes.size(); i += size) lines += Describe(reader.Read(bytes.mid(i, size)));
            EXPECT_EQ(lines, texts) << size;
            EXPECT_EQ(Describe(reader.Finish()), QStringList("4000-5000 The last")) << size;
        }
    }
}

TEST(WebVttReader, RefusesWhatIsNoSuchDocument) {
    WebVttReader page, endless;
    EXPECT_THROW(page.Read("<html>\n\n"), TavuNet::TavuException);
    EXPECT_THROW(for (int i = 0; i < 20; ++i) endless.Read(QByteArray(100'000, 'x')), TavuNet::TavuException);
}
