#include <App/Model/Lists/ItemRows.h>
#include <App/Model/Lists/TopItemsObservableCollection.h>
#include <Support/Containers.h>

#include <QAbstractItemModelTester>

#include <gtest/gtest.h>
#include <random>

using namespace Tavu;

namespace {

struct Track {
    char name;
    int plays = 0;
};

struct TrackRow : BindableBase {
    explicit TrackRow(Track track) : track(track) {}
    Track track;
};

using TrackRows = ObservableCollection<TrackRow>;

const auto asRows = Merge{
    .key = [](const Track& track) { return track.name; },
    .rowKey = [](const TrackRow& row) { return row.track.name; },
    .make = [](const Track& track) { return Async::Make<TrackRow>(track); },
    .update = [](TrackRow& row, const Track& track) { row.track = track; },
};

std::vector<Track> Tracks(std::string_view names, int plays = 0) {
    std::vector<Track> tracks;
    for (const char name : names) tracks.push_back({name, plays});
    return tracks;
}

/// A list of tracks. `told` has all changes of which views are notified.
struct SmartRefreshTest : testing::Test {
    void Fill(std::string_view names) {
        rows = Async::Make<TrackRows>();
        for (const auto& track : Tracks(names)) rows->Append(Async::Make<TrackRow>(track));
        rules = std::make_unique<QAbstractItemModelTester>(rows.get());
        told.clear();
        QObject::connect(
            rows.get(), &QAbstractItemModel::rowsInserted, [this](const QModelIndex&, int first, int last) {
                Tell(fmt::format("+{}", Names().substr(std::size_t(first), std::size_t(last - first + 1))));
            });
        QObject::connect(
            rows.get(), &QAbstractItemModel::rowsAboutToBeRemoved, [this](const QModelIndex&, int first, int last) {
                Tell(fmt::format("-{}", Names().substr(std::size_t(first), std::size_t(last - first + 1))));
            });
        QObject::connect(rows.get(), &QAbstractItemModel::rowsAboutToBeMoved, [this](const QModelIndex&, int first) {
            Tell(fmt::format(">{}", Names()[std::size_t(first)]));
        });
        QObject::connect(rows.get(), &QAbstractItemModel::dataChanged, [this] { Tell("changed"); });
        QObject::connect(rows.get(), &QAbstractItemModel::modelReset, [this] { Tell("reset"); });
    }
    void Tell(const std::string& change) { told += (told.empty() ? "" : " ") + change; }
    std::string Names() const {
        std::string names;
        for (const auto& row : *rows) names += row->track.name;
        return names;
    }

    std::shared_ptr<TrackRows> rows;
    std::unique_ptr<QAbstractItemModelTester> rules;
    std::string told;
};

}  // namespace

TEST_F(SmartRefreshTest, TellsWhatChangedAndNothingElse) {
    const struct {
        const char *before, *after, *told;
    } cases[] = {
        {"abc", "abc", ""},        {"", "abc", "+abc"},     {"abc", "", "-abc"},    {"ab", "xyab", "+xy"},
        {"ab", "axyb", "+xy"},     {"abcde", "ade", "-bc"}, {"abcd", "bcda", ">a"}, {"abcd", "dabc", ">d"},
        {"abcd", "axcd", "-b +x"}, {"aba", "aba", ""},      {"ab", "aab", "+a"},    {"abcdef", "abfcdex", ">f +x"},
    };
    for (const auto& [before, after, expected] : cases) {
        SCOPED_TRACE(fmt::format("{} to {}", before, after));
        Fill(before);
        SmartRefresh(*rows, Tracks(after), asRows);
        EXPECT_EQ(Names(), after);
        EXPECT_EQ(told, expected);
    }
}

TEST_F(SmartRefreshTest, KeepsTheObjectsOfAllThatIsStillThere) {
    std::mt19937 random(7);
    std::string names = "abcdefghijklmnopqrstuvwxyz";
    for (int i = 0; i < 300; ++i) {
        std::ranges::shuffle(names, random);
        const std::string before = names.substr(0, random() % 12);
        if (i % 2) std::ranges::shuffle(names, random);
        else std::swap(names[random() % 12], names[random() % 12]);
        const std::string after = names.substr(0, random() % 12);
        SCOPED_TRACE(fmt::format("{} to {}", before, after));

        Fill(before);
        const std::vector old(rows->begin(), rows->end());
        SmartRefresh(*rows, Tracks(after), asRows);
        ASSERT_EQ(Names(), after);
        for (const auto& row : old)
            if (after.find(row->track.name) != after.npos) ASSERT_EQ(std::ranges::count(*rows, row), 1);
    }
}

TEST_F(SmartRefreshTest, AnnouncesTheFreshData) {
    Fill("ab");
    std::vector<int> seen;
    QObject::connect((*rows)[1].get(), &BindableBase::propertiesChanged,
                     [&] { seen.push_back((*rows)[1]->track.plays); });
    SmartRefresh(*rows, Tracks("ab", 3), asRows);
    EXPECT_EQ(seen, std::vector{3});
}

TEST_F(SmartRefreshTest, LeavesRowsAloneThatTheSourceDoesNotSpeakOf) {
    Fill("aBcD");
    SmartRefreshPartial(*rows, Tracks("xca"), asRows, [](const TrackRow& row) { return std::islower(row.track.name); });
    EXPECT_EQ(Names(), "aBcDx");
    SmartRefreshPartial(*rows, Tracks("xy"), asRows, [](const TrackRow& row) { return std::islower(row.track.name); });
    EXPECT_EQ(Names(), "BDxy");
}

TEST_F(SmartRefreshTest, MovesTheOthersAroundTheRowThatPlays) {
    Fill("abcde");
    SmarterRefreshPartial(*rows, Tracks("eabcd"), asRows, 'e');
    EXPECT_EQ(Names(), "eabcd");
    EXPECT_EQ(told, ">a >b >c >d");

    Fill("abc");
    SmarterRefreshPartial(*rows, Tracks("xbca"), asRows, 'x');
    EXPECT_EQ(Names(), "xbca");
}

TEST_F(SmartRefreshTest, TheTopOfAListFollowsIt) {
    Fill("abcde");
    const auto top = Async::Make<TopItemsObservableCollection<TrackRow>>(*rows, 3);
    const auto isTop = [&] { return std::ranges::equal(*top, std::span(rows->begin(), std::size_t(top->Count()))); };
    const auto changes = std::initializer_list<std::function<void()>>{
        [&] { rows->Remove(1); },
        [&] { rows->Insert(0, {(*rows)[2], (*rows)[3]}); },
        [&] { rows->Move(0, 5); },
        [&] { rows->Replace(2, Async::Make<TrackRow>(Track{'x'})); },
    };
    EXPECT_TRUE(isTop());
    for (const auto& change : changes) {
        change();
        EXPECT_EQ(top->Count(), 3);
        EXPECT_TRUE(isTop());
    }
    rows->Clear();
    EXPECT_EQ(top->Count(), 0);
}

TEST(ItemRows, AreFoundByWhatTheyShow) {
    const auto films = ReadContainerFile("films.xml", Attic().Client());
    const auto rows = Async::Make<ObservableCollection<TavuItemDataSource>>();
    const auto asTiles = MergeItems([](const auto& item) { return Async::Make<TavuItemDataSource>(item); });
    SmartRefresh(*rows, films->Children(), asTiles);
    ASSERT_GT(rows->Count(), 1);

    // The same server, reached by another way.
    const auto fresh = ReadContainerFile("films.xml", Attic{.address = "http://10.0.0.2:32400"}.Client());
    const auto second = (*rows)[1];
    SmartRefresh(*rows, fresh->Children(), asTiles);
    EXPECT_EQ((*rows)[1], second);
    EXPECT_EQ(second->Item(), fresh->Children()[1]);
    EXPECT_EQ(GetMatchingItem(*rows, *films->Children()[1]), second);
}
