#include <App/Model/Items/TavuItemDataSource.h>
#include <App/Pages/Lists/ListDataSource.h>
#include <Support/Containers.h>

#include <gtest/gtest.h>

using namespace Tavu;
using namespace std::chrono_literals;

namespace {

class Shelf : public TavuItemCollectionDataSource<TavuItemDataSource> {
public:
    Async::Task<> RefreshStateAsync(std::stop_token) override {
        ++refreshes;
        co_return;
    }

    int refreshes = 0;
};

}  // namespace

TEST(PageDataSource, ShowsWhatHappensToItsItemsElsewhere) {
    EventManager events;
    const auto shelf = Async::Make<Shelf>();
    const auto make = [](const char* key) {
        return ReadItem(QByteArray("<Video type='movie' viewOffset='5000' key='/library/metadata/") + key +
                        "'><Media duration='60000'/></Video>");
    };
    const auto tile = Async::Make<TavuItemDataSource>(make("1"));
    shelf->Items().Append(tile);
    int changes = 0;
    QObject::connect(tile.get(), &BindableBase::propertiesChanged, [&] { ++changes; });

    shelf->OnNavigatedTo(NavigationMode::New);
    shelf->OnNavigatedFrom(NavigationMode::New);  // to a page on which all of the following happens
    emit events.itemRated(make("1"), 7.5);
    EXPECT_EQ(tile->Item()->Rating(), 7.5);
    emit events.itemViewed(make("1"), 30s);
    EXPECT_EQ(tile->Item()->ViewOffset(), 30s);
    emit events.itemWatched(make("1"), 2);
    EXPECT_EQ(tile->Item()->ViewCount(), 2);
    EXPECT_EQ(tile->Item()->ViewOffset(), 0s);
    EXPECT_EQ(changes, 3);

    emit events.itemViewed(make("1"), 2min);  // longer than the film
    emit events.itemWatched(make("2"), 1);
    EXPECT_EQ(changes, 3);
    emit events.itemDeleted(make("2"));
    EXPECT_EQ(shelf->refreshes, 0);
    emit events.itemDeleted(make("1"));
    EXPECT_EQ(shelf->refreshes, 1);

    // A season of show 1, one of whose episodes is watched and deleted on a page of its own.
    const auto read = [](const char* type, const char* attributes) {
        return ReadItem("<" + QByteArray(type) + " " + attributes + "/>");
    };
    const auto season = Async::Make<TavuItemDataSource>(
        read("Directory",
             "type='season' ratingKey='10' parentRatingKey='1' key='/library/metadata/10/children' "
             "leafCount='2' viewedLeafCount='0'"));
    const auto episode = read("Video", "type='episode' parentRatingKey='10' key='/library/metadata/11' viewCount='1'");
    shelf->Items().Append(season);
    emit events.itemWatched(episode, 1);
    emit events.itemWatched(episode, 2);
    EXPECT_EQ(season->Item()->Get("viewedLeafCount"), "1");
    emit events.itemDeleted(episode);
    EXPECT_EQ(season->Item()->Get("leafCount"), "1");
    EXPECT_EQ(season->Item()->Get("viewedLeafCount"), "0");
    emit events.itemDeleted(read("Directory", "type='show' ratingKey='1' key='/library/metadata/1/children'"));
    EXPECT_TRUE(shelf->Items().IsEmpty());

    shelf->Items().Append(tile);
    shelf->OnNavigatedFrom(NavigationMode::Back);
    emit events.itemRated(make("1"), 1.0);
    EXPECT_EQ(changes, 3) << "the user cannot come back to the page";
}
