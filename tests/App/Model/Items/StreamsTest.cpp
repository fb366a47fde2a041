#include <App/Model/Items/Streams.h>
#include <Support/Containers.h>

#include <gtest/gtest.h>

using namespace Tavu;
using namespace TavuNet;

namespace {

/// A part with these audio streams, each as "language channels codec".
QByteArray Part(const QList<QByteArray>& sound, const QByteArray& more = {}) {
    QByteArray xml = "<Part>";
    for (const QByteArray& stream : sound) {
        const auto words = stream.split(' ');
        xml += "<Stream id='7' streamType='2' language='" + words.at(0) + "' channels='" + words.at(1) + "' codec='" +
               words.at(2) + "'/>";
    }
    return xml + more + "</Part>";
}

std::shared_ptr<TavuItem> FilmWithMedia(const QByteArray& media, const Attic& server = {},
                                        const QByteArray& identifier = "com.tavuapp.plugins.library") {
    return ReadItem("<Video type='movie' title='Low Tide'>" + media + "</Video>", "identifier='" + identifier + "'",
                    server.Client());
}

QStringList Titles(const std::vector<std::shared_ptr<StreamDataSource>>& lines) {
    QStringList titles;
    for (const auto& line : lines) titles.append(line->FormattedTitle());
    return titles;
}

}  // namespace

TEST(Streams, ComparesLanguagesAndChannelsOfAllFiles) {
    const struct {
        const char* name;
        QByteArray media;
        bool areEquivalent;
    } cases[] = {
        {"no media", "", true},
        {"one part", "<Media>" + Part({"English 2 aac", "French 6 ac3"}) + "</Media>", true},
        {"another codec and order",
         "<Media>" + Part({"English 2 aac", "French 6 ac3"}) + Part({"French 6 dca", "English 2 mp3"}) + "</Media>",
         true},
        {"another language", "<Media>" + Part({"English 2 aac"}) + Part({"French 2 aac"}) + "</Media>", false},
        {"the same ones, but not as often",
         "<Media>" + Part({"English 2 aac", "English 2 ac3", "French 2 aac"}) +
             Part({"English 2 aac", "French 2 aac", "French 2 ac3"}) + "</Media>",
         false},
        {"another version",
         "<Media>" + Part({"English 2 aac"}) + "</Media><Media>" + Part({"English 6 aac"}) + "</Media>", false},
    };
    for (const auto& [name, media, areEquivalent] : cases) {
        EXPECT_EQ(AreStreamsEquivalent(*FilmWithMedia(media), TavuStreamType::Audio), areEquivalent) << name;
        EXPECT_TRUE(AreStreamsEquivalent(*FilmWithMedia(media), TavuStreamType::Subtitle)) << name;
    }
}

TEST(Streams, KnowsWhetherPeopleCanChoose) {
    const QByteArray alike = "<Media>" + Part({"English 2 aac"}) + "</Media>";
    const QByteArray different = "<Media>" + Part({"English 2 aac"}) + Part({"French 2 aac"}) + "</Media>";
    const QByteArray library = "com.tavuapp.plugins.library";
    const struct {
        const char* name;
        QByteArray media;
        QByteArray identifier;
        const char* version;
        ConnectionCapabilities capabilities;
        bool beforePlaying;
        bool whilePlaying;
    } cases[] = {
        {"a channel", alike, "com.tavuapp.plugins.clips", "1.0.0.0", {}, false, false},
        {"one choice for all", alike, library, "0.9.8.0", {}, true, true},
        {"an old server", different, library, "0.9.12.4", {}, false, false},
        {"one choice for each", different, library, "0.9.12.5", {}, true, true},
        {"a secondary server", different, library, "0.9.12.5", ConnectionCapability::Secondary, true, false},
    };
    for (const auto& [name, media, identifier, version, capabilities, beforePlaying, whilePlaying] : cases) {
        Attic server{.capabilities = capabilities};
        server.version = version;
        const auto film = FilmWithMedia(media, server, identifier);
        EXPECT_EQ(CanSetStreams(*film, TavuStreamType::Audio), beforePlaying) << name;
        EXPECT_EQ(CanSetStreams(*film), whilePlaying) << name;
    }
}

TEST(Streams, ShowTheirTitlesWhereTheseAreNeeded) {
    const QByteArray media =
        "<Media><Part>"
        "<Stream id='1' streamType='2' language='French' codec='aac' title='Surround sound'/>"
        "<Stream id='2' streamType='2' language='French' codec='aac' title='Commentary by the director'/>"
        "<Stream id='3' streamType='3' language='German' codec='srt'/>"
        "<Stream id='4' streamType='3' language='German' codec='srt' title='beside the film'/>"
        "<Stream id='5' streamType='3' language='German' codec='srt' title='German'/>"
        "<Stream id='6' streamType='3' language='English' codec='srt' title='My upload'/>"
        "<Stream id='7' streamType='3' language='Danish' codec='srt' title='SDH'/>"
        "<Stream id='8' streamType='3' language='Danish' codec='srt' forced='1' title='Forced'/>"
        "</Part></Media>";
    const auto film = FilmWithMedia(media, {.type = TavuConnectionType::Local});
    EXPECT_EQ(Titles(GetStreamDataSources(*film->Media().at(0), TavuStreamType::Audio)),
              QStringList({"French (AAC) · Surround sound", "French (AAC) · Commentary by the director"}));
    EXPECT_EQ(Titles(GetStreamDataSources(*film->Media().at(0), TavuStreamType::Subtitle)),
              QStringList({"None", "German (SRT)", "German (SRT) · beside the film", "German (SRT)", "English (SRT)",
                           "Danish (SRT)", "Danish (SRT Forced)"}));
}

TEST(Streams, OffersWhatPeopleMayChoose) {
    const QByteArray subtitles =
        "<Stream id='3' streamType='3' language='English' format='srt' forced='1'/>"
        "<Stream id='4' streamType='3' codec='ass' selected='1'/>";
    const QByteArray media =
        "<Media>" + Part({"English 6 ac3", "French 2 aac", "Norwegian 1 mp3"}, subtitles) + "</Media>";

    const auto local = FilmWithMedia(media, {.type = TavuConnectionType::Local});
    EXPECT_EQ(Titles(GetStreamDataSources(*local->Media().at(0), TavuStreamType::Audio)),
              QStringList({"English (AC-3 5.1)", "French (AAC Stereo)", "Norwegian (MP3)"}));
    EXPECT_EQ(Titles(GetStreamDataSources(*local->Media().at(0), TavuStreamType::Subtitle)),
              QStringList({"None", "English (SRT Forced)", "Unknown (ASS)"}));

    const auto shared = FilmWithMedia(media);
    EXPECT_EQ(Titles(GetStreamDataSources(*shared->Media().at(0), TavuStreamType::Audio)),
              QStringList("English (AC-3 5.1)"));
    EXPECT_EQ(Titles(GetStreamDataSources(*shared->Media().at(0), TavuStreamType::Subtitle)),
              QStringList("Unknown (ASS)"));
    const auto endless = FilmWithMedia("<Media>" + Part(QList<QByteArray>(20'000, "English 2 aac")) + "</Media>",
                                       {.type = TavuConnectionType::Local});
    EXPECT_EQ(GetStreamDataSources(*endless->Media().at(0), TavuStreamType::Audio).size(), 500u);
    const auto silent = FilmWithMedia("<Media><Part/></Media>");
    EXPECT_EQ(Titles(GetStreamDataSources(*silent->Media().at(0), TavuStreamType::Subtitle)), QStringList("None"));
}
