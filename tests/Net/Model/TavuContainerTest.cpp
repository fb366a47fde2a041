#include <Net/Model/TavuContainer.h>

#include <Net/Account/MyTavuHosts.h>
#include <Net/TavuException.h>
#include <Probes/ContainerTree.h>
#include <Support/Containers.h>

#include <gtest/gtest.h>

using namespace TavuNet;

namespace {

QByteArray ToXml(const TavuContainer& container, FailedItems failedItems = FailedItems::EndTheWrite) {
    XmlWriter writer;
    container.ToXml(writer, failedItems);
    return writer.Text();
}

}  // namespace

TEST(TavuContainer, IsReadAndWritten) {
    const auto films = ReadContainerFile("films.xml");
    EXPECT_EQ(PrintTree(*films), R"(MovieSection "Films"
  MovieItem "The Salt Lantern" 1:52:07
    Media 1920x1080 1:52:07
      Part /library/parts/301/1700000101/file.mkv [video h264] [audio aac, Deutsch]
    Media 640x360 1:52:07
      Part /library/parts/302/1700000101/file.mp4
  MovieItem "Eleven Lanterns"
    Media 720x576 1:30:00
      Part /library/parts/303/file.avi
      Part /library/parts/304/file.avi
  MovieItem "Été & Neige"
)");
    for (const char* name : {"films.xml", "tracks.xml"}) {
        const auto container = ReadContainerFile(name);
        const auto copy = ReadContainer(ToXml(*container));
        EXPECT_EQ(PrintTree(*copy), PrintTree(*container));
        EXPECT_EQ(ToXml(*copy), ToXml(*container));
    }
}

TEST(TavuContainer, IsWrittenAsPeersExpectIt) {
    const auto container = ReadContainer(
        "<ASContainer size='2'><Artist title='A &amp; &quot;B&quot;&#10;'/><Track title='Low Tide'><Genre tag='Folk'/>"
        "<Connection protocol='http' local='1'/><Extras><Video type='clip'/></Extras></Track></ASContainer>");
    container->Children()[0]->Set("libraryType", 10);
    container->Children()[1]->Set("accessToken", "secret");
    EXPECT_EQ(ToXml(*container), R"(<MediaContainer size="2">
  <Directory title="A &amp; &quot;B&quot;&#xA;" />
  <Track title="Low Tide">
    <Media>
      <Part key="">
        <Stream streamType="2" selected="1" />
      </Part>
    </Media>
    <Genre tag="Folk" />
    <Connection protocol="http" local="1" />
  </Track>
</MediaContainer>)");
    EXPECT_EQ(ToXml(TavuContainer({}, TavuItemType::PlayQueue, {})), "<MediaContainer />");
}

TEST(TavuContainer, LeavesNothingOfAnItemThatCannotBeWritten) {
    const auto container = ReadContainerFile("films.xml");
    const auto others = ReadContainerFile("films.xml");
    others->Children().erase(others->Children().begin());
    container->Children()[0]->Media()[0]->Parts()[0]->Set("file", "\x01");

    EXPECT_THROW(ToXml(*container), XmlException);
    EXPECT_EQ(ToXml(*container, FailedItems::LogAndSkip), ToXml(*others));
}

TEST(TavuContainer, TellsWhatItsElementsAre) {
    using enum TavuItemType;
    const struct {
        const char* element;
        TavuItemType type;
    } cases[] = {
        {"<Video type='movie'/>", MovieItem},
        {"<Video type='trailer'/>", GenericVideoItem},
        {"<Directory type='show'/>", ShowDirectory},
        {"<Directory type='show' agent='com.tavuapp.agents.shows'/>", ShowSection},
        {"<Directory type='photoalbum' serverName='Attic'/>", PhotoSection},
        {"<Directory type='plugin'/>", Channel},
        {"<Directory type='mixed'/>", Directory},
        {"<Directory search='1'/>", SearchDirectory},
        {"<Directory search='1' settings='1'/>", SettingsDirectory},
        {"<Directory type=''/>", Directory},
        {"<Playlist playlistType='audio'/>", PlaylistDirectory},
        {"<Playlist/>", Directory},
        {"<Provider/>", SearchProvider},
        {"<Response/>", ErrorResponse},
        {"<MediaContainer viewGroup='track'/>", AlbumDirectory},
    };
    for (const auto& [element, type] : cases) EXPECT_EQ(ReadItem(element)->Type(), type) << element;
    EXPECT_EQ(ReadContainer("<MediaContainer viewGroup='episode'/>")->type, SeasonDirectory);
    EXPECT_EQ(ReadContainer("<MyTavu/>")->type, MyTavu);
}

TEST(TavuContainer, FailsAtOnceWhenItCannotBeUsed) {
    const struct {
        const char *document, *message;
    } cases[] = {
        {"<Response code='401' status='Unauthorized'/>", "Server error: 401, Unauthorized"},
        {"<html><body/></html>", "Unknown container type: html, "},
        {"<Hub/>", "Element name does not match"},
        {"<MediaContainer size='4000000000'/>", "4000000000 is no number of items"},
        {"<MediaContainer size='-1'/>", "-1 is no number of items"},
        {"<MediaContainer>Sorry</MediaContainer>", "Text is not an end element"},
        {"<MediaContainer><Gadget type='odd'/></MediaContainer>", "Unknown item type: Gadget, odd"},
        {"<MediaContainer><Hub><Track><Directory search='yes'/></Track></Hub></MediaContainer>",
         "value: neither 1 nor 0"},
        {"<MediaContainer><Device><Connection local='maybe'/></Device></MediaContainer>", "value: neither 1 nor 0"},
        {"<MediaContainer><Video><Genre><Sub/></Genre></Video></MediaContainer>", "Element is not an end element"},
        {"<MediaContainer><Video><Media><Part><Stream>x</Stream></Part></Media></Video></MediaContainer>",
         "Text is not an end element"},
    };
    for (const auto& [document, message] : cases) {
        try {
            ReadContainer(document);
            ADD_FAILURE() << document;
        } catch (const std::runtime_error& error) {  // an XmlException or a TavuException
            EXPECT_STREQ(error.what(), message) << document;
        }
    }
}

TEST(TavuContainer, OfAStrangerHasNoMoreItemsThanAnybodyCanUse) {
    const QByteArray many = QByteArray("<Video/>").repeated(200'001);
    EXPECT_THROW(ReadContainer("<MediaContainer>" + many + "</MediaContainer>"), XmlException);
    const auto rows = [](int count, int length) {
        return "<MediaContainer>" + ("<Hub>" + QByteArray("<Video/>").repeated(length) + "</Hub>").repeated(count) +
               "</MediaContainer>";
    };
    EXPECT_NO_THROW(ReadContainer(rows(200, 40)));
    EXPECT_THROW(ReadContainer(rows(4, 6'000)), XmlException);
    const QByteArray media = QByteArray("<Media/>").repeated(200'001);
    EXPECT_THROW(ReadContainer("<MediaContainer><Video>" + media + "</Video></MediaContainer>"), XmlException);
}

TEST(TavuContainer, HasHubsWithEntriesOfAllKinds) {
    const auto home = ReadContainerFile("home.xml");
    const auto& films = home->Children()[0]->HubItems();
    ASSERT_EQ(films.size(), 2);  // unknown elements are no entries
    EXPECT_EQ(films[1].item->GetTitle(), "Eleven Lanterns");
    EXPECT_EQ(films[1].item->Get("libraryType"), "1");
    EXPECT_TRUE(films[1].item->IsLibraryItem());
    EXPECT_TRUE(home->Children()[0]->Tags().empty());

    std::vector<TavuHubItemType> types;
    for (const auto& entry : home->Children()[1]->HubItems()) types.push_back(entry.itemType);
    using enum TavuHubItemType;
    EXPECT_EQ(types, (std::vector{Directory, Photo, Playlist, Track}));
    EXPECT_FALSE(home->Children()[1]->HubItems()[0].item->Has("libraryType"));
}

TEST(TavuContainer, HasAllThatBelongsToAnItem) {
    const auto episode = ReadContainerFile("episode.xml")->Children()[0];
    EXPECT_EQ(episode->Thumbs()[0].Get("key"), "/library/metadata/121/thumb/1");
    EXPECT_EQ(episode->Extras()->videos[1]->GetTitle(), "A talk with Ines Duarte");

    const TavuRelated& related = episode->Related()[0];
    EXPECT_TRUE(related.directories[0].IsBrowseable());
    EXPECT_EQ(related.directories[0].GetFirstTag("Genre"), "Drama");
    ASSERT_EQ(related.hubs[0].items.size(), 3);
    EXPECT_EQ(related.hubs[0].items[0].directory->Title(), "All of 2024");
    EXPECT_EQ(related.hubs[0].items[1].item->Type(), TavuItemType::MovieItem);

    const TavuVideo& next = *episode->OnDeck()->video;
    EXPECT_EQ(next.Get("title"), "Low Water");
    EXPECT_EQ(next.media->Parts()[0]->Id(), 323);
    EXPECT_EQ(next.GetFirstTag("Director"), "Ines Duarte");

    XmlWriter writer;
    writer.Start("All");
    related.hubs[0].ToXml(writer);
    episode->OnDeck()->ToXml(writer);
    writer.End();
    const auto written = Document::Read(writer.Text());
    std::vector<std::string_view> names;
    for (auto element = Document::Root; element < written->End(Document::Root); ++element)
        names.push_back(written->Name(element));
    EXPECT_EQ(names, (std::vector<std::string_view>{"All", "Hub", "Directory", "Video", "Photo", "Media", "Part",
                                                    "OnDeck", "Video", "Media", "Part"}));
}

TEST(TavuContainer, HasLyrics) {
    const auto lines = ReadContainerFile("lyrics.xml")->Children()[0]->LyricLines();
    ASSERT_EQ(lines.size(), 2);
    EXPECT_EQ(lines[0].Get<int>("endOffset"), 2500);
    ASSERT_EQ(lines[0].spans.size(), 2);
    EXPECT_EQ(lines[0].spans[1].Get("text"), "on the water");

    XmlWriter writer;
    lines[0].ToXml(writer);
    const TavuLyricLine copy(Document::Read(writer.Text()), Document::Root);
    EXPECT_EQ(copy.Get("startOffset"), "1000");
    EXPECT_EQ(copy.spans.size(), 2);
}

TEST(TavuContainer, CanTakeOtherItems) {
    const auto films = ReadContainerFile("films.xml");
    const TavuContainer some(*films, {films->Children()[2]});
    EXPECT_EQ(some.Get("size"), "1");
    EXPECT_EQ(some.Get("totalSize"), "1");
    EXPECT_EQ(some.GetTitle(), "Films");
    EXPECT_EQ(some.type, TavuItemType::MovieSection);
    EXPECT_EQ(films->Get("size"), "3");
}

TEST(TavuContainer, FromTheMediaNodeBelongsToItsClientWhoeverAsked) {
    MyTavuHosts::Initialize({.mediaNodes = {"https://node.example:8443"}});
    const auto container = ReadContainer("<MediaContainer><Video key='7'/></MediaContainer>",
                                         "https://node.example:8443/films?new=1", Attic().Client());
    EXPECT_EQ(container->address, "/films?new=1");
    EXPECT_TRUE(container->Client()->IsMyTavu());
    EXPECT_EQ(container->Client()->Address().host(), "node.example");
    EXPECT_EQ(TavuContainer({}, TavuItemType::Hub, "https://node.example/x").address, "/x");
    EXPECT_EQ(ReadContainer("<MediaContainer/>", "https://other.example/x")->address, "https://other.example/x");
}

TEST(TavuContainer, IsNotNeededByAnItemThatSomebodyKept) {
    auto films = ReadContainerFile("films.xml");
    const auto film = films->Children()[0];
    films.reset();
    EXPECT_EQ(film->GetFirstTag("Director"), "Ines Duarte");
    EXPECT_EQ(film->Media()[0]->Parts()[0]->Address(), "/library/parts/301/1700000101/file.mkv");
    EXPECT_EQ(film->containerProperties.Get("title1"), "Films");
}
