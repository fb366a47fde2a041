#include <Core/Voice/VoiceCommandsBehavior.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuServerManager.h>
#include <Platform/Desktop/VoiceCommands.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>
#include <Support/FullDisk.h>

#include <QLocale>
#include <QPointer>
#include <QScopeGuard>

using namespace Tavu;
using namespace TavuNet;

namespace {

/// The recognized command and its parameters, such as "playPlaylistByTitle Late"; empty when there is none.
QString Recognize(const QString& sentence) {
    const auto command = Platform::VoiceCommandDefinitions::Read().Recognize(sentence);
    return command ? command->name + ' ' + command->parameters.values().join(", ") : QString();
}

void ReachServer(TavuServerManager& manager, const StandIn::MediaServer& place) {
    const auto server = std::make_shared<TavuServer>(QString::fromLatin1(place.Identifier()));
    const auto connection = std::make_shared<TavuConnection>(place.Url());
    connection->SetConnectionState(ConnectionState::Available);
    manager.MergeConnection(server, connection);
    manager.SetPrimaryServer(server);
}

}  // namespace

TEST(VoiceCommands, KnowWhatTheUserHas) {
    const auto language = qScopeGuard([former = QLocale()] { QLocale::setDefault(former); });
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
    EventManager events;
    const auto preferences = Async::Make<Preferences>(MediaResolution{1920, 1080});
    StandIn::MediaServer attic;
    TavuServerManager manager;
    manager.SetMyTavuAccount({.accessToken = "jane-1", .id = 1001}, AccountChange::Restored);
    const auto start = [&] {
        const auto behavior = Async::Make<VoiceCommandsApplicationBehavior>(*preferences, manager);
        behavior->OnInitializingProcess();
        emit events.applicationLaunched();
        return behavior;
    };

    QLocale::setDefault(QLocale("de_DE"));
    auto run = start();
    ReachServer(manager, attic);
    EXPECT_TRUE(Eventually([&] { return !attic.Log("/playlists/all").empty(); }));
    EXPECT_EQ(Recognize("play the movie Harbour"), "") << "nobody has written German sentences";

    QLocale::setDefault(QLocale("en_GB"));
    Platform::VoiceCommandDefinitions::Install("<CommandSet name=\"TavuCommandSet_en-us\"/>");  // of an older version
    const QPointer<QObject> former = run.get();
    run.reset();
    ASSERT_TRUE(Eventually([&] { return !former; })) << "it would go on writing";
    run = start();
    EXPECT_TRUE(Eventually([] { return !Recognize("play the playlist Late").isEmpty(); }));
    const std::pair<const char*, const char*> sentences[] = {
        {"play the movie Harbour", "playMediaTitleByType Harbour, movie"},
        {"  Watch TV Show  the long orchard ", "playMediaTitleByType the long orchard, TV show"},
        {"listen to the song Listen to the Song", "playMediaTitleByType Listen to the Song, song"},
        {"shuffle the album Salt & Hymns", "shuffleMediaTitleByType Salt & Hymns, album"},
        {"play my playlist BY THE SEA", "playPlaylistByTitle By the sea"},
        {"shuffle the late playlist", "shufflePlaylistByTitle Late"},
        {"play the movies library", "playLibraryByTitle Movies"},
        {"shuffle the library Music", "shuffleLibraryByTitle Music"},
        {"Play the movie Dust Choir.", "playMediaTitleByType Dust Choir, movie"},
        {"Play the late playlist!", "playPlaylistByTitle Late"},
        {"play the playlist Later", ""},
        {"play the movie", ""},
        {"play", ""},
        {"", ""},
    };
    for (const auto& [sentence, command] : sentences) EXPECT_EQ(Recognize(sentence), command) << sentence;

    attic.On("/playlists/all", HttpAnswer::Xml(R"(<MediaContainer>
        <Playlist type="playlist" title="MIX" key="/playlists/1/items"/>
        <Playlist type="playlist" title="Why" key="/playlists/6/items"/>
        <Playlist type="playlist" title="Why?" key="/playlists/7/items"/>
        <Playlist type="playlist" title="Sun &amp; Sea" key="/playlists/3/items"/>
        <Playlist type="playlist" title="Sun and Sea" key="/playlists/4/items"/>
        <Playlist type="playlist" title="Salt &amp; Tide" key="/playlists/5/items"/>
        <Playlist type="playlist" title="Mix" key="/playlists/2/items"/></MediaContainer>)"));
    emit events.playlistCreated();
    EXPECT_TRUE(Eventually([] { return Recognize("play the playlist Mix") == "playPlaylistByTitle Mix"; }));
    EXPECT_EQ(Recognize("play the playlist MIX"), "playPlaylistByTitle MIX");
    EXPECT_EQ(Recognize("play the playlist Why?"), "playPlaylistByTitle Why?");
    EXPECT_EQ(Recognize("play the playlist Why."), "playPlaylistByTitle Why");
    EXPECT_EQ(Recognize("play the playlist Sun and Sea"), "playPlaylistByTitle Sun and Sea");
    EXPECT_EQ(Recognize("play the playlist salt and tide"), "playPlaylistByTitle Salt & Tide");
    EXPECT_EQ(Recognize("play the playlist Late"), "");

    const FullDisk disk;
    manager.SetMyTavuAccount({}, AccountChange::SignedOut);
    run->OnCurrentUserChanged();
    EXPECT_TRUE(Eventually([] { return Recognize("play the playlist Mix").isEmpty(); })) << "it is nobody else's";
}
