#include <App/Views/Library/MediaFiltersDataSource.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tools/Cancellation.h>
#include <Support/Await.h>
#include <Support/Containers.h>
#include <Support/HttpServer.h>

using namespace Tavu;
using TavuNet::MetadataType;

namespace {

struct MediaFiltersTest : testing::Test {
    using enum LibraryViewType;

    MediaFiltersTest() {
        server.On("/library/sections/1/filters", HttpAnswer::Xml(R"(<MediaContainer>
            <Directory filter="genre" filterType="string" key="/library/sections/1/genre" title="Genre"/>
            <Directory filter="unwatchedLeaves" filterType="boolean" key="/library/sections/1/unwatchedLeaves"
                       title="Unwatched"/></MediaContainer>)"));
        server.On("/library/sections/1/genre", HttpAnswer::Xml(R"(<MediaContainer>
            <Directory key="12" title="Crime"/><Directory key="Film%20noir" title="Film noir"/>
            <Directory key="15" title="Western"/></MediaContainer>)"));
        server.On("/library/sections/1/sorts", HttpAnswer::Xml(R"(<MediaContainer>
            <Directory key="titleSort" descKey="titleSort:desc" defaultDirection="asc" default="asc" title="Title"/>
            <Directory key="addedAt" descKey="addedAt%3Adesc" defaultDirection="desc" title="Date added"/>
            </MediaContainer>)"));
    }

    void Open(const char* version = "3.2.0.14", TavuNet::ConnectionCapabilities capabilities = {}) {
        const Attic attic{.capabilities = capabilities, .address = server.Url().toString(), .version = version};
        filters->SetItem(
            ReadContainer("<MediaContainer><Directory key='/library/sections/1' type='show'/></MediaContainer>",
                          "/library/sections", attic.Client())
                ->Children()
                .front());
    }
    void Load(LibraryViewType viewType = All, MetadataType metadataType = MetadataType::Show) {
        Await(filters->LoadFiltersAndSortsAsync(viewType, metadataType));
    }
    void Choose(const QString& fields) { Await(filters->SetEnabledFilterFieldsAsync(fields)); }
    QString Address(LibraryViewType viewType = All, MetadataType metadataType = MetadataType::Show) const {
        return filters->GetLibraryItemAddress(viewType, metadataType);
    }

    TavuNet::TavuServerManager serverManager;
    HttpServer server;
    std::shared_ptr<MediaFiltersDataSource> filters = Async::Make<MediaFiltersDataSource>();
};

}  // namespace

TEST_F(MediaFiltersTest, AsksForWhatIsChosen) {
    Open();
    EXPECT_EQ(Address(), "/library/sections/1/all?type=2&excludeFields=summary");
    Load();
    EXPECT_EQ(server.Log("/library/sections/1/*")[0].target.split('?')[1], "type=2");
    EXPECT_EQ(Address(), "/library/sections/1/all?sort=titleSort&type=2&excludeFields=summary");
    const auto choose = [&](int row) {
        filters->ChooseSortField(dynamic_cast<SortFieldDataSource*>(filters->SortFieldList()->ObjectAt(row)));
    };
    choose(1);
    EXPECT_EQ(filters->SortFieldText(), "addedAt|False") << "the server's default direction";
    choose(0);
    EXPECT_EQ(filters->SortFieldText(), "titleSort|True");

    Choose(
        "/library/sections/1/genre::12|/library/sections/1/genre::Film%20noir|/library/sections/1/unwatchedLeaves::1|"
        "/library/sections/1/genre::gone|gone::1");
    filters->SetSortFieldText("addedAt|False");
    EXPECT_EQ(Address(),
              "/library/sections/1/all?sort=addedAt%3Adesc&genre=12%2CFilm%20noir&unwatchedLeaves=1&sourceType=2&type=2"
              "&excludeFields=summary");
    EXPECT_EQ(filters->GetLibraryItemAddress(All, MetadataType::Show, "firstCharacter"),
              "/library/sections/1/firstCharacter?sort=addedAt%3Adesc&genre=12%2CFilm%20noir&unwatchedLeaves=1"
              "&sourceType=2&type=2");
    EXPECT_TRUE(filters->IsUnwatchedFilterEnabled());
    EXPECT_EQ(filters->FindFilter("genre")->Subtitle(), "Crime, Film noir");
    EXPECT_EQ(server.Log("/library/sections/1/genre").size(), 1);

    filters->FindFilter("genre")->Clear();
    EXPECT_EQ(filters->EnabledFilterFields(), "/library/sections/1/unwatchedLeaves::1");
    for (const char* nonsense : {"addedAt", "addedAt|True|True", "addedAt|perhaps", "gone|True"})
        filters->SetSortFieldText(nonsense);
    EXPECT_EQ(filters->SortFieldText(), "addedAt|False");
}

TEST_F(MediaFiltersTest, FindsEachListOfASection) {
    Open();
    Load(RecentlyAdded, MetadataType::Episode);
    EXPECT_EQ(filters->AllFilters().Count(), 0);
    EXPECT_EQ(filters->SortFieldText(), "addedAt|False");
    filters->SetSortFieldText("titleSort|True");
    EXPECT_EQ(Address(RecentlyAdded, MetadataType::Episode),
              "/library/sections/1/all?sort=addedAt%3Adesc&type=4&excludeFields=summary");
    EXPECT_EQ(Address(RecentlyReleased, MetadataType::Episode),
              "/library/sections/1/all?sort=originallyAvailableAt%3Adesc&type=4&excludeFields=summary");
    EXPECT_EQ(Address(RecentlyViewed, MetadataType::Episode),
              "/library/sections/1/recentlyViewed?sort=titleSort&type=4");
    EXPECT_EQ(Address(RecentlyViewed), "/library/sections/1/recentlyViewedShows?type=2");
    EXPECT_EQ(Address(OnDeck, MetadataType::Episode), "/library/sections/1/onDeck?sort=titleSort&type=4");
    EXPECT_EQ(Address(Folder, MetadataType::Unknown), "/library/sections/1/folder?sort=titleSort");
}

TEST_F(MediaFiltersTest, KnowsOlderServers) {
    server.On("/library/sections/1/sorts", HttpAnswer::Xml(R"(<MediaContainer>
        <Directory key="titleSort" title="Title"/><Directory key="rating" default="desc" title="Rating"/>
        </MediaContainer>)"));
    Open("0.9.12.2");
    Load();
    EXPECT_EQ(Address(), "/library/sections/1/all?sort=rating%3Adesc&type=2");
    EXPECT_TRUE(filters->SortField()->IsDefaultWithDefaultOrientation());
}

TEST_F(MediaFiltersTest, KnowsSmallServers) {
    server.On("/library/sections/1", HttpAnswer::Xml(R"(<MediaContainer><Directory key="all" title="All"/>
        <Directory secondary="1" key="genre" title="By genre"/></MediaContainer>)"));
    Open("3.2.0.14", TavuNet::ConnectionCapability::Secondary);
    Load();
    EXPECT_EQ(filters->SortField(), nullptr);
    EXPECT_EQ(filters->GetFilterAddresses(Address()), std::vector{QStringList{"/library/sections/1/all"}});
    Choose("genre::12|genre::15");
    EXPECT_EQ(Address(), "/library/sections/1/all") << "secondary servers take no query";
    EXPECT_EQ(filters->GetFilterAddresses(Address()),
              (std::vector{QStringList{"/library/sections/1/12", "/library/sections/1/15"}}));
    EXPECT_EQ(Address(RecentlyAdded), "/library/sections/1/recentlyAdded");
    EXPECT_EQ(Address(RecentlyReleased), "/library/sections/1/newest");
    EXPECT_EQ(Address(OnDeck), "/library/sections/1/all");
    EXPECT_EQ(Address(All, MetadataType::Album), "/library/sections/1/albums");
}

TEST_F(MediaFiltersTest, KeepsWhatTheNewestCallBrought) {
    Open();
    server.Disturb("/library/sections/1/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto first = filters->LoadFiltersAndSortsAsync(All, MetadataType::Show);
    const auto second = filters->LoadFiltersAndSortsAsync(RecentlyAdded, MetadataType::Episode);
    server.Release();
    Await(second);
    Await(TavuNet::AwaitAndIgnoreCancellation(first));
    EXPECT_EQ(filters->AllFilters().Count(), 0);
    EXPECT_EQ(filters->SortFieldText(), "addedAt|False");

    server.On("/library/sections/1/filters", HttpAnswer{.status = 500});
    EXPECT_THROW(Load(), TavuNet::TavuException);
    EXPECT_EQ(filters->SortFieldText(), "addedAt|False");
}

TEST_F(MediaFiltersTest, KeepsTheChoiceWhateverHappens) {
    Open();
    Load();
    const auto genres = filters->FindFilter("genre");
    server.Disturb("/library/sections/1/genre", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Await(genres->LoadValuesAsync());
    EXPECT_EQ(genres->CachedValues().Count(), 0);
    server.EndDisturbances();
    const auto western = genres->GetOrAddValue("15", "Western");  // opened from a search result
    western->SetEnabled(true);
    Await(genres->LoadValuesAsync());
    EXPECT_EQ(genres->CachedValues().Count(), 3);
    EXPECT_EQ(genres->CachedValues()[2], western);

    const auto state = filters->SaveState();
    filters = Async::Make<MediaFiltersDataSource>();
    Open();
    filters->RestoreState(state);
    EXPECT_EQ(Address(), "/library/sections/1/all?sort=titleSort&genre=15&sourceType=2&type=2&excludeFields=summary");
}
