#include <Net/Devices/TavuServerManager.h>
#include <Net/Model/ItemQueries.h>
#include <Support/Containers.h>

#include <gtest/gtest.h>

using namespace TavuNet;
using namespace std::chrono_literals;

TEST(TavuItem, HasATitleWheneverThereIsAWordForIt) {
    const struct {
        const char *element, *title;
    } cases[] = {
        {"<Video title='Low Tide' titleSort='Tide'/>", "Low Tide"},
        {"<Video title='' parentTitle='Season 1'/>", "Season 1"},
        {"<Directory title1='Show' title2='Season 1'/>", "Show - Season 1"},
        {"<Directory title1='' title2='Season 1'/>", "Season 1"},
        {"<Track track='Meridian'/>", "Meridian"},
        {"<Track><Media><Part/><Part file='/music/a/Vol. 2/song.live.mp3'/></Media></Track>", "song.live"},
        {"<Track><Media><Part file='C:\\music\\song'/></Media></Track>", "song"},
        {"<Setting id='language'/>", "language"},
        {"<Album album='Field Notes'/>", "Field Notes"},
        {"<Hub/>", ""},
    };
    for (const auto& [element, title] : cases) EXPECT_EQ(ReadItem(element)->GetTitle(), title) << element;
}

TEST(TavuItem, OfMusicHasThePictureOfItsAlbumOrArtist) {
    const struct {
        const char *element, *picture;
    } cases[] = {
        {"<Track thumb='/1' parentThumb='/2' grandparentThumb='/3'/>", "thumb"},
        {"<Track art='/0' parentThumb='/2' grandparentThumb='/3'/>", "parentThumb"},
        {"<Track art='/0' thumb='' parentThumb='' grandparentThumb='/3'/>", "grandparentThumb"},
        {"<Directory type='album' art='/0' parentThumb='/2'/>", "parentThumb"},
        {"<Track art='/0'/>", "art"},
        {"<Track/>", ""},
        {"<Photo parentThumb='/2'/>", ""},
        {"<Video type='episode' art='/0' grandparentThumb='/3'/>", "art"},
    };
    for (const auto& [element, picture] : cases)
        EXPECT_EQ(FindPicture(*ReadItem(element), {"thumb", "art"}), picture) << element;
}

TEST(TavuItem, KnowsItsAddresses) {
    const auto client = Attic().Client();
    const auto children = ReadItem("<Directory path='' key='children'/>", {}, client);
    EXPECT_EQ(children->Address(), "/library/metadata/12/children");
    EXPECT_EQ(children->AbsoluteUrl(), "http://attic.example:32400/library/metadata/12/children");
    children->addressParameters.Set("type", "1");
    EXPECT_EQ(children->Address(), "/library/metadata/12/children?type=1");

    const auto video = ReadItem(
        "<Video key='/library/metadata/13' thumb='/thumb/13'><Media><Part key='file.mkv' "
        "key2='rtmp://a/b'/></Media></Video>",
        {}, client);
    EXPECT_EQ(video->Address(), "/library/metadata/13");
    EXPECT_EQ(video->GetFullPath("thumb"), "/thumb/13");
    EXPECT_EQ(video->GetFullPath("art"), "");
    const TavuPart& part = *video->Media()[0]->Parts()[0];
    EXPECT_EQ(part.GetAbsolute("key"), "http://attic.example:32400/library/metadata/12/file.mkv");
    EXPECT_EQ(part.GetAbsolute("key2"), "rtmp://a/b");

    const auto nowhere = ReadItem("<Video/>");
    nowhere->addressParameters.Set("type", "1");
    EXPECT_EQ(nowhere->Address(), "");
}

TEST(TavuItem, IsTheSameAfterTheWayToItsServerChanged) {
    const QByteArray element = "<Video key='/library/metadata/13'/>";
    const auto item = ReadItem(element, {}, Attic().Client());
    const auto refreshed = ReadItem(element, {}, Attic{.address = "https://10.0.0.5:32400"}.Client());
    EXPECT_EQ(*item, *refreshed);

    refreshed->isDetailedItem = true;
    EXPECT_NE(*item, *refreshed);
    EXPECT_NE(*item, *ReadItem("<Video key='/library/metadata/14'/>", {}, Attic().Client()));

    const auto ofHost = [&](const char* host) {
        return ReadItem(element, {}, std::make_shared<TavuClient>(std::make_shared<TavuConnection>(QUrl(host))));
    };
    EXPECT_EQ(*ofHost("http://one.example"), *ofHost("http://one.example"));
    EXPECT_NE(*ofHost("http://one.example"), *ofHost("http://two.example"));
    EXPECT_NE(*ofHost("http://one.example"), *item);
}

TEST(TavuItem, KeepsWhatTheUserDid) {
    const auto item = ReadItem("<Video viewCount='1' viewOffset='60000' userRating='' rating='7.5'/>");
    item->SetViewCount(0);
    item->SetViewOffset(0ms);
    EXPECT_FALSE(item->Has("viewCount") || item->Has("viewOffset") || item->Has("viewStateUpdatedAt"));

    const qint64 before = QDateTime::currentSecsSinceEpoch();
    item->SetViewCount(2);
    item->SetViewOffset(1500ms);
    EXPECT_EQ(item->ViewCount(), 2);
    EXPECT_EQ(item->Get("viewOffset"), "1500");
    EXPECT_GE(item->Get<qint64>("viewStateUpdatedAt"), before);

    EXPECT_EQ(item->Rating(), 7.5);
    item->SetRating(9);
    EXPECT_EQ(item->Rating(), 9);
    item->SetRating({});
    EXPECT_EQ(item->Rating(), 7.5);
    item->Set("rating", "unrated");
    EXPECT_EQ(item->Rating(), std::nullopt);
}

TEST(TavuItem, TellsWhatTheUserMayDo) {
    using enum TavuConnectionType;
    constexpr auto secondary = ConnectionCapability::Secondary;
    constexpr auto multiuser = ConnectionCapability::Multiuser;
    const struct {
        const char* description;
        const char* identifier;
        Attic server;
        bool mayMarkAndRate, mayDelete;
    } cases[] = {
        {"a friend's old server", "library", {Remote, ConnectionOwnership::Shared}, false, false},
        {"a friend's server", "library", {Remote, ConnectionOwnership::Shared, multiuser}, true, false},
        {"in the home of a friend", "library", {Remote, ConnectionOwnership::Home}, true, false},
        {"at home", "library", {Local, ConnectionOwnership::Shared}, true, true},
        {"one's own, far away", "library", {Remote, ConnectionOwnership::Owned}, true, true},
        {"a secondary server at home", "library", {Local, ConnectionOwnership::Owned, secondary}, false, false},
        {"a channel", "channels.news", {Local, ConnectionOwnership::Owned}, false, true},
        {"the account service", "mytavu", {MyTavu, ConnectionOwnership::Unknown}, true, true},
    };
    for (const auto& [description, identifier, server, mayMarkAndRate, mayDelete] : cases) {
        const QByteArray container =
            QByteArray("librarySectionUUID='9c1e' identifier='com.tavuapp.plugins.") + identifier + "'";
        const auto item = ReadItem("<Video type='episode' viewCount='1'/>", container, server.Client());
        EXPECT_EQ(item->CanMarkAsUnwatched(), mayMarkAndRate) << description;
        EXPECT_FALSE(item->CanMarkAsWatched()) << description;
        EXPECT_EQ(item->CanRate(), mayMarkAndRate) << description;
        EXPECT_EQ(item->CanDelete(), mayDelete) << description;
        item->SetViewOffset(1min);
        EXPECT_EQ(item->CanMarkAsWatched(), mayMarkAndRate) << description;
        EXPECT_FALSE(item->CanMarkAsUnwatched()) << description;
    }
    const auto show =
        ReadItem("<Directory type='show'/>", "identifier='com.tavuapp.plugins.library'", Attic{Local}.Client());
    EXPECT_TRUE(show->CanRate());
    EXPECT_FALSE(show->CanMarkAsWatched());
}

TEST(TavuItem, OfASimpleServerGetsTheMediaThatPlayersAskFor) {
    const auto tracks = ReadContainerFile("tracks.xml");
    const auto stream = [&](std::size_t track) {
        return tracks->Children()[track]->Media()[0]->Parts()[0]->GetSelectedStreams().audio;
    };

    const TavuItem& track = *tracks->Children()[0];
    EXPECT_TRUE(track.IsMediaSynthesized());
    EXPECT_EQ(track.Get("grandparentTitle"), "Auroral");
    EXPECT_EQ(track.Get("parentTitle"), "Field Notes");
    EXPECT_EQ(track.Duration(), 215s);
    EXPECT_EQ(track.Media()[0]->Parts()[0]->Get("container"), "mp3");
    EXPECT_EQ(stream(0)->Get("codec"), "mp3");
    EXPECT_EQ(stream(1)->Get("codec"), "aac");
    EXPECT_FALSE(stream(2)->Has("codec"));  // too large for anything but a lossless file

    EXPECT_FALSE(tracks->Children()[3]->IsMediaSynthesized());
    EXPECT_EQ(tracks->Children()[3]->Media()[0]->Parts()[0]->Get("container"), "flac");
    EXPECT_EQ(stream(3)->Get("channels"), "2");

    EXPECT_TRUE(ReadItem("<Video type='movie'/>")->Media().empty());
    EXPECT_TRUE(ReadItem("<Video/>")->IsMediaSynthesized());
}

TEST(TavuItem, ResumesWhereTheServerKeepsThePlace) {
    EXPECT_EQ(GetItemWatchedStatus(*ReadItem("<Video viewCount='2' viewOffset='0'/>")), ItemWatchedStatus::Watched);
    EXPECT_EQ(GetItemWatchedStatus(*ReadItem("<Video viewOffset='1500'/>")), ItemWatchedStatus::PartiallyWatched);
    EXPECT_EQ(GetActualViewOffset(*ReadItem("<Video/>")), std::nullopt);

    TavuServerManager manager;
    const auto track = [&](const QVersionNumber& version) {
        const auto server = std::make_shared<TavuServer>("attic");
        server->product = "Tavu Media Server";
        server->version = version;
        const auto connection = std::make_shared<TavuConnection>(QUrl("http://attic.example:32400"));
        server->AddOrReplaceConnection(connection);
        manager.AddServer(server);
        return ReadItem("<Track viewOffset='1500'/>", {}, std::make_shared<TavuClient>(connection));
    };
    EXPECT_EQ(GetItemWatchedStatus(*track({0, 9, 13, 0})), ItemWatchedStatus::Unwatched);
    EXPECT_EQ(GetActualViewOffset(*track({0, 9, 14, 0})), 1500ms);
}
