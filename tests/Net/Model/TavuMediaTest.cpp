#include <Async/Cancellation.h>
#include <Net/Model/IndirectMedia.h>
#include <Net/TavuException.h>
#include <Support/Await.h>
#include <Support/Containers.h>

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// A medium, together with its item to keep that alive.
struct Film {
    explicit Film(const QByteArray& media, const QByteArray& attributes = {})
        : item(ReadItem("<Video type='movie' title='Heat' " + attributes + ">" + media + "</Video>")),
          media(*item->Media()[0]) {}

    std::shared_ptr<TavuItem> item;
    const TavuMedia& media;
};

}  // namespace

TEST(TavuMedia, KnowsWhichPartPlaysWhen) {
    const Film film("<Media><Part duration='60000'/><Part duration='30000'/></Media>");
    EXPECT_EQ(film.media.Duration(), 90s);
    const auto at = [](const TavuMedia& media, std::chrono::milliseconds position) {
        const auto found = media.GetPartIndexAndInitialPosition(position);
        return found ? std::pair(found->partIndex, found->initialPosition) : std::pair(-1, 0ms);
    };
    EXPECT_EQ(at(film.media, 0s), std::pair(0, 0ms));
    EXPECT_EQ(at(film.media, 59'900ms), std::pair(0, 59'900ms));
    EXPECT_EQ(at(film.media, 60s), std::pair(1, 0ms));
    EXPECT_EQ(at(film.media, 90s), std::pair(-1, 0ms));
    EXPECT_EQ(film.media.Parts()[1]->GetTitle(), "Heat (2 of 2)");

    EXPECT_EQ(at(Film("<Media duration='5000'><Part/></Media>").media, 2s), std::pair(0, 2000ms));
    EXPECT_EQ(at(Film("<Media><Part/></Media>", "duration='5000'").media, 2s), std::pair(0, 2000ms));
    EXPECT_EQ(Film("<Media duration='7200000'><Part duration='3000000000'/></Media>").media.Duration(), 2h);
}

TEST(TavuMedia, KnowsTheSizeOfItsPicture) {
    const std::pair<const char*, const char*> cases[] = {
        {"width='1920' height='1080' videoResolution='sd'", "1920x1080"},
        {"videoResolution='SD' aspectRatio='1.78'", "640x360"},
        {"videoResolution='720' aspectRatio='1.78'", "1281x720"},
        {"videoResolution='720'", ""},
        {"videoResolution='4k' aspectRatio='1.78'", ""},
        {"videoResolution='720' aspectRatio='1e30'", "1000000x720"},
        {"height='480' aspectRatio='1.5'", "720x480"},
    };
    for (const auto& [attributes, size] : cases)
        EXPECT_EQ(Film("<Media " + QByteArray(attributes) + "/>").media.GetVideoResolution().ToString(), size)
            << attributes;
}

TEST(TavuMedia, ChoosesWhatPlays) {
    const Film film(R"(<Media><Part size='100' accessible='1'>
        <Stream id='1' streamType='1'/><Stream id='2' streamType='1' selected='1' width='720' height='480'/>
        <Stream id='3' streamType='2'/><Stream id='4' streamType='2' selected='true'/>
        <Stream id='5' streamType='3' codec='srt'/><Stream id='6' streamType='4'/><Stream id='7' streamType='9'/>
        </Part><Part/><Part size='200' accessible='0'/></Media>)");
    const TavuPart& part = *film.media.Parts()[0];
    const SelectedStreams streams = part.GetSelectedStreams();
    EXPECT_EQ(streams.video->Id(), 2);
    EXPECT_EQ(streams.audio->Id(), 3);  // "true" is not what servers write
    EXPECT_EQ(streams.subtitle, nullptr);
    EXPECT_EQ(streams.lyric->Id(), 6);

    part.Streams()[4]->SetSelected(true);
    EXPECT_EQ(part.GetSelectedStream(TavuStreamType::Subtitle)->SubtitleFormat(), "srt");
    EXPECT_EQ(part.GetStreamCount(TavuStreamType::Audio), 2);

    EXPECT_EQ(film.media.GetTotalSize(), 300u);
    EXPECT_EQ(Film("<Media><Part/></Media>").media.GetTotalSize(), std::nullopt);
    EXPECT_FALSE(film.media.IsAccessible());
    EXPECT_FALSE(film.media.IsAccessibilityKnown());
    EXPECT_TRUE(Film("<Media/>").media.IsAccessible());
}

namespace {

/// Answers each request with the next document and records the requests.
struct IndirectMedia : testing::Test {
    std::shared_ptr<TavuItem> item = ReadItem(
        "<Video><Media id='1' indirect='1' title='Best'><Part key='/one' "
        "postURL='http://films.example/1'/></Media></Video>",
        "identifier='com.tavuapp.channels.films'", Attic().Client());
    QList<QByteArray> answers;
    QStringList questions;

    std::shared_ptr<TavuMedia> Resolve(std::stop_token token = {}) {
        const FetchContainer fetch = [this](auto client, QString path, QString postUrl, std::stop_token) {
            questions << client->DeviceId() + path + ' ' + postUrl;
            return Answer(ReadContainer(answers.size() > 1 ? answers.takeFirst() : answers.first(), path, client));
        };
        return Await(ResolveIndirectAsync(item->Media()[0], fetch, token));
    }

    static Async::Task<std::shared_ptr<TavuContainer>> Answer(std::shared_ptr<TavuContainer> container) {
        co_return container;
    }
};

}  // namespace

TEST_F(IndirectMedia, AreFollowedToTheRealOnes) {
    answers = {"<MediaContainer><Video><Media indirect='1'><Part key='/two'/></Media></Video></MediaContainer>",
               "<MediaContainer identifier='other' httpCookies='a=b'><Video><Media><Part "
               "key='http://films.example/a.mp4'/></Media></Video></MediaContainer>"};
    const auto media = Resolve();
    EXPECT_EQ(questions, QStringList({"attic/one http://films.example/1", "attic/two "}));
    EXPECT_EQ(item->Media(), std::vector{media});
    EXPECT_EQ(media->Parent(), item);
    EXPECT_EQ(media->Get("title"), "Best");
    EXPECT_FALSE(media->IsIndirect());
    EXPECT_EQ(media->Parts()[0]->GetAbsolute("key"), "http://films.example/a.mp4");
    EXPECT_EQ(item->containerProperties.Get("identifier"), "com.tavuapp.channels.films");
    EXPECT_EQ(item->containerProperties.Get("httpCookies"), "a=b");
    EXPECT_THROW(Resolve(), TavuException);  // no longer indirect
}

TEST_F(IndirectMedia, ThatLeadNowhereEndInAnError) {
    for (const char* answer :
         {"<MediaContainer/>", "<MediaContainer><Video type='movie'/></MediaContainer>",
          "<MediaContainer><Video><Media indirect='1'/></Video></MediaContainer>",
          "<MediaContainer><Video><Media indirect='1'><Part key='/round'/></Media></Video></MediaContainer>"}) {
        answers = {answer};
        EXPECT_THROW(Resolve(), TavuException) << answer;
        EXPECT_TRUE(item->Media()[0]->IsIndirect());
    }
    EXPECT_LE(questions.size(), 6) << "nobody is kept waiting";

    std::stop_source stop;
    stop.request_stop();
    EXPECT_THROW(Resolve(stop.get_token()), Async::OperationCanceled);
}
