#include <Net/Devices/TavuServerManager.h>
#include <Net/Model/SavedItems.h>
#include <Support/Containers.h>

#include <gtest/gtest.h>

#include <QBuffer>

using namespace TavuNet;

namespace {

/// Writes the state to a file and reads it again, as after a restart.
template <class State>
State Reread(State state) {
    QBuffer file;
    file.open(QIODevice::ReadWrite);
    Saved::Write(file, state);
    file.seek(0);
    State read;
    Saved::Read(file, read);
    return read;
}

std::shared_ptr<TavuItem> Reread(const TavuItem& item) { return ToItem(Reread(ToState(item))); }

}  // namespace

TEST(SavedItems, KeepAllThatTheServerSaid) {
    const auto episode = Reread(*ReadContainerFile("episode.xml")->Children()[0]);
    ASSERT_TRUE(episode);
    EXPECT_EQ(episode->LibrarySectionUuid(), "9c1e");
    EXPECT_EQ(episode->Media().at(0)->Parts().at(0)->Address(), "/library/parts/321/file.mkv");
    EXPECT_EQ(episode->Thumbs().size(), 1);
    EXPECT_EQ(episode->Extras()->videos.at(1)->GetTitle(), "A talk with Ines Duarte");
    EXPECT_EQ(episode->Related().at(0).directories.at(0).Title(), "Similar shows");
    EXPECT_EQ(episode->Related().at(0).hubs.at(0).items.size(), 3);
    EXPECT_TRUE(episode->OnDeck()->video->media);

    for (const char* file : {"episode.xml", "films.xml", "home.xml", "lyrics.xml", "tracks.xml"}) {
        const auto state = ToState(*ReadContainerFile(file));
        const auto container = ToContainer(Reread(state));
        ASSERT_TRUE(container) << file;
        EXPECT_EQ(ToState(*container), state) << file;
    }
    const auto home = ToContainer(Reread(ToState(*ReadContainerFile("home.xml"))));
    EXPECT_EQ(home->Children().at(1)->HubItems().at(3).item->Type(), TavuItemType::TrackItem);
}

TEST(SavedItems, KeepWhatTheUserDid) {
    const auto item = ReadItem(
        "<Video key='13' type='movie' title='Salt &amp; \"Lantern\"'><Media><Part>"
        "<Stream id='1' streamType='2' selected='1'/><Stream id='2' streamType='2'/>"
        "</Part></Media></Video>");
    item->SetViewOffset(std::chrono::minutes(7));
    item->addressParameters.Set("type", "a b");
    item->isDetailedItem = true;
    const auto& streams = item->Media()[0]->Parts()[0]->Streams();
    streams[0]->SetSelected(false);
    streams[1]->SetSelected(true);

    const auto read = Reread(*item);
    EXPECT_EQ(read->GetTitle(), "Salt & \"Lantern\"");
    EXPECT_EQ(read->ViewOffset(), std::chrono::minutes(7));
    EXPECT_EQ(read->Media()[0]->Parts()[0]->GetSelectedStream(TavuStreamType::Audio)->Id(), 2);
    EXPECT_EQ(read->Address(), item->Address()) << "it begins at the container's address";
    EXPECT_EQ(*read, *item);
}

TEST(SavedItems, MadeByUsHaveOnlyTheMediaThatTheyWereGiven) {
    for (const auto type : {TavuItemType::PhotoItem, TavuItemType::TrackItem, TavuItemType::GenericVideoItem}) {
        const auto item = std::make_shared<TavuItem>(*ReadContainer("<MediaContainer/>"), type);
        const auto media = std::make_shared<TavuMedia>();
        media->Set("container", "jpeg");
        item->AddMedia(media);
        EXPECT_EQ(item->Media(), std::vector{media}) << int(type);
        EXPECT_EQ(Reread(*item)->Media().size(), 1) << int(type);
    }
    const auto film = std::make_shared<TavuItem>(*ReadContainer("<MediaContainer/>"), TavuItemType::MovieItem);
    EXPECT_TRUE(Reread(*film)->Media().empty());
}

TEST(SavedItems, KeepTheirOwnServerAndLibraryInAList) {
    TavuServerManager manager;
    for (const char* id : {"attic", "cellar"}) {
        const auto server = std::make_shared<TavuServer>(id);
        server->AddOrReplaceConnection(std::make_shared<TavuConnection>(QUrl(QString("http://%1:32400").arg(id))));
        manager.AddServer(server);
    }
    const auto read = [](const TavuClient::Pointer& client, const QByteArray& library) {
        const QByteArray items = "<Video key='/1' type='movie'/><Video key='/2' type='movie'/>";
        return TavuContainer::FromXml(client, "/all",
                                      "<MediaContainer identifier='com.tavuapp.plugins.library' "
                                      "librarySectionUUID='" +
                                          library + "'>" + items + "</MediaContainer>")
            ->Children();
    };
    TavuContainer::Items films;
    for (const auto& some : {read(TavuClient::FromServer("attic"), "a"), read(TavuClient::FromServer("cellar"), "b"),
                             read(TavuClient::FromAbsoluteUrl("http://10.0.0.9:32400"), "c")})
        films.insert(films.end(), some.begin(), some.end());
    TavuContainer queue({TavuClient::FromServer("attic"), TavuItemType::None, "/queue"}, films);
    queue.isSynthetic = true;

    const auto state = Reread(ToState(queue));
    EXPECT_EQ(state.items.size(), 3) << "neighbours share what they have in common";
    const auto restored = ToContainer(state);
    EXPECT_TRUE(restored->isSynthetic);
    ASSERT_EQ(restored->Children().size(), 6);
    for (std::size_t i = 0; i < films.size(); ++i) {
        const TavuItem& film = *restored->Children()[i];
        EXPECT_EQ(film, *films[i]);
        EXPECT_EQ(film.LibrarySectionUuid(), films[i]->LibrarySectionUuid());
        EXPECT_EQ(film.CanRate(), films[i]->CanRate());
    }

    manager.RemoveServer(manager.FindServer("cellar"));
    EXPECT_EQ(ToContainer(state)->Children().size(), 4);
}

TEST(SavedItems, FindTheWayToTheirServerAnew) {
    TavuServerManager manager;
    const auto server = std::make_shared<TavuServer>("attic");
    server->AddOrReplaceConnection(std::make_shared<TavuConnection>(QUrl("http://10.0.0.5:32400")));
    manager.AddServer(server);
    const auto item = ReadItem("<Video key='/library/metadata/13'/>", {}, TavuClient::FromServer("attic"));
    const auto state = ToState(*item);
    EXPECT_FALSE(state.xml.contains("10.0.0.5"));

    server->AddOrReplaceConnection(std::make_shared<TavuConnection>(QUrl("http://10.0.0.6:32400")));
    server->RemoveConnection(server->GetConnectionForAddress(QUrl("http://10.0.0.5:32400")));
    EXPECT_EQ(ToItem(state)->AbsoluteUrl(), "http://10.0.0.6:32400/library/metadata/13");

    manager.RemoveServer(server);
    EXPECT_EQ(ToItem(state), nullptr);
}
