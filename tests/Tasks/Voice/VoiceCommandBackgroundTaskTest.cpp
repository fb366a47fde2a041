#include <Foundation/PlayQueues/LaunchArguments.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Listener/HttpListener.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>
#include <Tasks/Voice/VoiceCommandBackgroundTask.h>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

namespace {

/// A fake voice assistant that hears one command, and gives fixed answers to questions.
struct Speaker : Platform::VoiceAssistant {
    Async::Task<std::optional<Platform::VoiceCommand>> GetVoiceCommandAsync(std::stop_token) override {
        co_return command;
    }
    Async::Task<std::optional<int>> ChooseAsync(Platform::VoiceQuestion question, std::stop_token) override {
        heard << question.message.voice;
        for (const auto& tile : question.tiles) tiles << tile.title + '|' + tile.firstLine + '|' + tile.secondLine;
        co_return choice;
    }
    Async::Task<std::optional<bool>> ConfirmAsync(Platform::VoiceQuestion question, std::stop_token) override {
        heard << question.message.voice;
        co_return goesOn;
    }
    void Say(const Platform::VoiceMessage& message) override { heard << message.voice; }
    void SayFailure() override { heard << "failure"; }
    void LaunchApplication(const QString& link) override { launched = LaunchArguments::FromLink(link); }

    Platform::VoiceCommand command;
    std::optional<int> choice;
    std::optional<bool> goesOn;

    QStringList heard, tiles;
    std::optional<LaunchArguments> launched;
};

const QString nothing = "I can’t reach your media server.", here = "Here you go", which = "Which one do you mean?",
              goOn = "Do you want to continue where you stopped?";

}  // namespace

class VoiceCommandTest : public testing::Test {
protected:
    VoiceCommandTest() { allowInsecureConnections = AutoDowngradeToInsecureConnection::Always; }

    /// Saves this server as the primary one, as the application does when it ends.
    void Remember(const StandIn::MediaServer& place) {
        Process window(ProcessRole::Window, LogIdentifier::Tavu);
        Await(window.RestoreAsync());
        const auto server = std::make_shared<TavuServer>(QString::fromLatin1(place.Identifier()));
        const auto connection = std::make_shared<TavuConnection>(place.Url());
        connection->SetConnectionState(ConnectionState::Available);
        window.serverManager->MergeConnection(server, connection);
        window.serverManager->SetPrimaryServer(server);
        window.preferences->AllowInsecureConnections.Set(AutoDowngradeToInsecureConnection::Always);
        EXPECT_TRUE(window.End().empty());
    }

    static void ChooseThisDevice() {
        Process window(ProcessRole::Window, LogIdentifier::Tavu);
        SetSelfServerPort(HttpListener::defaultPort);
        window.serverManager->UpdateSelfServer();
        Await(window.RestoreAsync());
        EXPECT_TRUE(window.serverManager->SetPrimaryServer(window.serverManager->AllServers().front()));
        EXPECT_TRUE(window.End().empty());
    }

    std::shared_ptr<Speaker> Say(const QString& command, QMap<QString, QString> parameters,
                                 std::optional<int> choice = {}, std::optional<bool> goesOn = {}) {
        const auto speaker = Async::Make<Speaker>();
        speaker->command = {.name = command, .parameters = std::move(parameters)};
        speaker->choice = choice;
        speaker->goesOn = goesOn;
        Process process(ProcessRole::Background, LogIdentifier::VoiceCommandBackgroundTask);
        const auto task = Async::Make<VoiceCommandBackgroundTask>(speaker);
        Await(task->RunAsync(&process, {}));
        EXPECT_EQ(task->ExitStatus() == EXIT_SUCCESS, speaker->launched.has_value());
        EXPECT_TRUE(process.End().empty());
        return speaker;
    }
};

TEST_F(VoiceCommandTest, PlaysWhatTheUserMeans) {
    const StandIn::MediaServer attic;
    EXPECT_EQ(Say("playLibraryByTitle", {{"libraryName", "Music"}})->heard, QStringList(nothing));
    Remember(attic);
    const auto title = [](const QString& kind, const QString& title) {
        return QMap<QString, QString>{{"mediaType", kind}, {"mediaTitle", title}};
    };

    auto speaker = Say("playMediaTitleByType", title("movie", "Salt"), 1, true);
    EXPECT_EQ(speaker->heard, QStringList({which + " After the Salt, or The Salt Lantern", goOn, here}));
    EXPECT_EQ(speaker->tiles,
              QStringList({"1. After the Salt|Bram Oduya|2019", "2. The Salt Lantern|Noor Halloran|2024"}));
    ASSERT_TRUE(speaker->launched);
    EXPECT_TRUE(speaker->launched->key.startsWith("/library/metadata/"));
    EXPECT_FALSE(speaker->launched->shuffle);
    EXPECT_GT(speaker->launched->offset, 40min);
    EXPECT_EQ(speaker->launched->primaryServerAddress, attic.Url().toString());
    EXPECT_EQ(Say("playMediaTitleByType", title("movie", "Salt"), 1, false)->launched->offset, 0min);
    EXPECT_EQ(Say("playMediaTitleByType", title("movie", "Salt"), 0)->heard.last(), here) << "nothing to go on with";
    EXPECT_FALSE(Say("playMediaTitleByType", title("movie", "Salt"))->launched) << "he left";
    EXPECT_FALSE(Say("playMediaTitleByType", title("movie", "Salt"), 1)->launched);

    EXPECT_EQ(Say("playMediaTitleByType", title("film", "Wren & the Wolf Moon"))->heard, QStringList(here));
    EXPECT_EQ(attic.Log("/hubs/search/").back().target, "/hubs/search/?query=Wren%20%26%20the%20Wolf%20Moon&limit=10");
    EXPECT_EQ(Say("playMediaTitleByType", title("film", "Wren and the Wolf Moon"))->heard, QStringList(here));
    EXPECT_EQ(Say("playMediaTitleByType", title("film", "Umber"))->heard,
              QStringList("I couldn’t find the film Umber."));

    const auto playlist = Say("shufflePlaylistByTitle", {{"playlistTitle", "By the sea"}})->launched;
    ASSERT_TRUE(playlist);
    EXPECT_TRUE(playlist->shuffle);
    EXPECT_TRUE(playlist->key.startsWith("/playlists/") && playlist->key.endsWith("/items"));
    EXPECT_EQ(Say("playLibraryByTitle", {{"libraryName", "Music"}})->launched->key, "/library/sections/3/all");
}

TEST_F(VoiceCommandTest, FindsTheUsersServerWhileThisDeviceIsChosen) {
    std::optional<StandIn::MediaServer> attic(std::in_place);
    Remember(*attic);
    ChooseThisDevice();
    const auto play = [&] { return Say("playLibraryByTitle", {{"libraryName", "Music"}}); };
    const auto speaker = play();
    EXPECT_EQ(speaker->heard, QStringList(here));
    ASSERT_TRUE(speaker->launched);
    EXPECT_EQ(speaker->launched->primaryServerAddress, attic->Url().toString());
    attic.reset();
    EXPECT_EQ(play()->heard, QStringList(nothing));
}

TEST_F(VoiceCommandTest, LeavesNothingToWhoeverSignsInNext) {
    const StandIn::MediaServer attic;
    Remember(attic);
    const auto play = [&] { return Say("playLibraryByTitle", {{"libraryName", "Music"}}); };
    for (const bool isLocked : {true, false}) {
        Process window(ProcessRole::Window, LogIdentifier::Tavu);
        Await(window.RestoreAsync());
        MyTavuAccount tom{.accessToken = "tom-1", .id = 1002, .isInHome = true, .pinHash = "A1"};
        tom.isLocked = isLocked;
        window.serverManager->SetMyTavuAccount(tom, isLocked ? AccountChange::Locked : AccountChange::Unlocked);
        EXPECT_TRUE(window.End().empty());
        const auto speaker = play();
        EXPECT_EQ(speaker->heard, QStringList(isLocked ? "Please sign in to Tavu first." : here));
        EXPECT_EQ(speaker->launched.has_value(), !isLocked);
    }
}

TEST_F(VoiceCommandTest, AsksNoMoreThanItHasTo) {
    StandIn::MediaServer attic;
    Remember(attic);
    const auto hear = [&](int count) {
        const QByteArray playlist = R"(<Playlist type="playlist" title="Mix" key="/playlists/1/items" leafCount="5"/>)";
        attic.On("/playlists/all",
                 HttpAnswer::Xml("<MediaContainer>" + playlist.repeated(count) + "</MediaContainer>"));
        const auto speaker = Say("playPlaylistByTitle", {{"playlistTitle", "Mix"}}, count - 1);
        EXPECT_TRUE(speaker->tiles.isEmpty() || speaker->tiles.last() == QString("%1. Mix|5 Items|").arg(count));
        return speaker->heard;
    };
    EXPECT_EQ(hear(3), QStringList({which + " Mix, Mix, or Mix", here}));
    EXPECT_EQ(hear(10), QStringList({which, here}));
    EXPECT_EQ(hear(11), QStringList("Too many titles match Mix. Please be more specific."));

    attic.On("/hubs/search/", HttpAnswer::Xml(R"(<MediaContainer><Hub hubIdentifier="show" type="show">
        <Directory type="show" title="Signalmen" key="/library/metadata/7/children">
        <OnDeck><Video type="episode" title="Fog" viewOffset="90000"/></OnDeck></Directory></Hub></MediaContainer>)"));
    const QMap<QString, QString> show{{"mediaType", "TV show"}, {"mediaTitle", "Signalmen"}};
    EXPECT_EQ(Say("playMediaTitleByType", show, {}, true)->launched->offset, 90s) << "into the next episode";
    EXPECT_EQ(Say("shuffleMediaTitleByType", show)->heard, QStringList(here));
    EXPECT_EQ(Say("playMediaTitleByType", {{"mediaType", "song"}, {"mediaTitle", "Fog"}})->heard,
              QStringList("I couldn’t find the song Fog."));

    attic.On("/playlists/all", HttpAnswer{.status = 500});
    EXPECT_EQ(Say("playPlaylistByTitle", {{"playlistTitle", "Mix"}})->heard, QStringList("failure"));
    const StandIn::MediaServer cellar({.address = "127.0.0.5"}, {.name = "Cellar", .version = "0.9.15.9"});
    Remember(cellar);
    EXPECT_EQ(Say("playPlaylistByTitle", {{"playlistTitle", "Mix"}})->heard,
              QStringList("Your media server is too old for this."));
}
