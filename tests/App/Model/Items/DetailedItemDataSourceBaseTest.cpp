#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <App/Views/Details/ChildDataSource.h>
#include <App/Views/Library/SectionItemDataSource.h>
#include <Support/Containers.h>

#include <QSignalSpy>

#include <gtest/gtest.h>

using Tavu::DetailedItemDataSourceBase;

namespace {

std::shared_ptr<DetailedItemDataSourceBase> Show(const QByteArray& element, const QByteArray& container = {}) {
    return Async::Make<DetailedItemDataSourceBase>(ReadItem(element, container));
}

}  // namespace

TEST(DetailedItemDataSourceBase, NamesAnItemByWhatPeopleKnowItBy) {
    struct Case {
        const char *element, *title, *subtitle;
    };
    for (const auto& [element, title, subtitle] : {
             Case{"<Video type='movie' title='Night Train' year='2015'/>", "Night Train", "2015"},
             Case{"<Video type='episode' title='Ebb' grandparentTitle='Varne' parentIndex='2' index='5'/>", "Varne",
                  "S2 · E5"},
             Case{"<Video type='episode' grandparentTitle='Varne' index='5'/>", "Varne", "S3 · E5"},
             Case{"<Video type='episode' grandparentTitle='Varne' parentIndex='0' index='7'/>", "Varne", "E7"},
             Case{"<Video type='episode' grandparentTitle='Varne' index='0'/>", "Varne", ""},
             Case{"<Directory type='season' title='Season 2' parentTitle='Varne'/>", "Varne", "Season 2"},
             Case{"<Directory type='album' title='Low Tide' parentTitle='Mira Okafor'/>", "Mira Okafor", "Low Tide"},
             Case{"<Directory type='album' parentTitle='Mira Okafor'/>", "Mira Okafor", "Album"},
             Case{"<Directory type='show' title='Varne' year='2015'/>", "Varne", ""},
         }) {
        const auto tile = Show(element, "parentIndex='3'");
        EXPECT_EQ(tile->Title(), title) << element;
        EXPECT_EQ(tile->Subtitle(), subtitle) << element;
    }
}

TEST(DetailedItemDataSourceBase, NamesAnEpisodeWithoutATitleByItsNumber) {
    const Tavu::ChildDataSource tile(ReadItem("<Video type='episode' parentTitle='Season 1' index='6'/>"));
    EXPECT_EQ(tile.Title(), "Episode 6") << "not like its season";
    EXPECT_EQ(tile.Subtitle(), "");
    const Tavu::ChildDataSource daily(
        ReadItem("<Video type='episode' title='Ebb' originallyAvailableAt='2016-03-05'/>"));
    EXPECT_EQ(daily.Subtitle(), "05 Mar 2016");
}

TEST(DetailedItemDataSourceBase, ShowsThePosterOfAShowOrElseTheStillOfItsEpisode) {
    const auto client = Attic().Client();
    const auto image = [&](const QByteArray& attributes) {
        const auto item = ReadItem("<Video type='episode' " + attributes + "/>", {}, client);
        const Tavu::SectionItemDataSource inList(item, Tavu::SectionTile::Episode, {});
        EXPECT_EQ(inList.Image(), DetailedItemDataSourceBase(item).Image()) << "lists and rows agree";
        return inList.Image();
    };
    EXPECT_EQ(image("thumb='/still.jpg' grandparentThumb='/poster.jpg'"), image("grandparentThumb='/poster.jpg'"));
    EXPECT_NE(image("thumb='/still.jpg'"), image(""));
}

TEST(DetailedItemDataSourceBase, JoinsTheFactsThatItHas) {
    QLocale::setDefault(QLocale::English);
    EXPECT_EQ(Show("<Video type='movie' originallyAvailableAt='2015-03-12' duration='6130000'/>")->ItemSubtitle(),
              "12 Mar 2015 • 01:42:10");
    EXPECT_EQ(Show("<Video type='movie' duration='2520000'/>")->ItemSubtitle(), "42:00");
    EXPECT_EQ(Show("<Directory type='show' sourceTitle='Attic'/>")->ItemSubtitle(), "Attic")
        << "a show has no duration";
}

TEST(DetailedItemDataSourceBase, SaysNothingOfAPlaceholder) {
    const auto tile = Async::Make<DetailedItemDataSourceBase>();
    for (int i = 0; i < tile->metaObject()->propertyCount(); ++i) {
        const QMetaProperty property = tile->metaObject()->property(i);
        if (property.name() == std::string_view("glyph")) continue;
        const QVariant value = property.read(tile.get());
        EXPECT_TRUE(value.toString().isEmpty() || value == false) << property.name();
    }
}

TEST(DetailedItemDataSourceBase, TakesOverWhatARefreshBrought) {
    const auto client = Attic().Client();
    const auto film = [&](const QByteArray& attributes) {
        return ReadItem("<Video type='movie' key='/1' duration='100000' " + attributes + "/>", {}, client);
    };
    const auto tile = Async::Make<DetailedItemDataSourceBase>(film("thumb='/a.jpg'"));
    const auto* progress = tile->ItemProgress();
    const QString image = tile->Image();
    EXPECT_NE(image, "");
    EXPECT_TRUE(progress->UnwatchedFlagVisibility());
    QSignalSpy told(progress, &Tavu::BindableBase::propertiesChanged);

    tile->SetItem(film("thumb='/a.jpg' viewOffset='25000'"));
    EXPECT_EQ(tile->ItemProgress(), progress) << "the object on show stays";
    EXPECT_EQ(told.count(), 1);
    EXPECT_EQ(progress->ProgressRatio(), 0.25);
    EXPECT_FALSE(progress->UnwatchedFlagVisibility());
    EXPECT_EQ(tile->Image(), image) << "no need to fetch it again";

    tile->SetItem(film("thumb='/b.jpg'"));
    EXPECT_NE(tile->Image(), image);
}

TEST(DetailedItemDataSourceBase, MarksOnlyVideosAsNotSeenYet) {
    EXPECT_TRUE(Show("<Video type='episode'/>")->ItemProgress()->UnwatchedFlagVisibility());
    EXPECT_FALSE(Show("<Photo type='photo'/>")->ItemProgress()->UnwatchedFlagVisibility());
    EXPECT_FALSE(Show("<Track type='track'/>")->ItemProgress()->UnwatchedFlagVisibility());
}

TEST(DetailedItemDataSourceBase, CountsTheEpisodesThatAreLeft) {
    for (const auto& [element, left] : {
             std::pair{"<Directory type='show' leafCount='12' viewedLeafCount='5'/>", 7},
             {"<Directory type='season' leafCount='3'/>", 3},
             {"<Directory type='show' leafCount='3' viewedLeafCount='4'/>", 0},
             {"<Directory type='album' leafCount='12' viewedLeafCount='5'/>", 0},
         })
        EXPECT_EQ(Show(element)->UnwatchedCount(), left) << element;
}

TEST(DetailedItemDataSourceBase, IsEqualWhenItsItemIs) {
    const auto film = Show("<Video type='movie' key='/1'/>");
    EXPECT_EQ(*film, *Show("<Video type='movie' key='/1' viewCount='1'/>"));
    EXPECT_FALSE(*film == *Show("<Video type='movie' key='/2'/>"));
    const auto placeholder = Async::Make<DetailedItemDataSourceBase>();
    EXPECT_FALSE(*placeholder == *Async::Make<DetailedItemDataSourceBase>());
}
