#include <Net/Model/MediaType.h>
#include <Net/Storage/Saved.h>
#include <Net/Timelines/TimelineData.h>

#include <gtest/gtest.h>

#include <QBuffer>

using TavuNet::Saved;

namespace {

struct HubRow;

struct Tile {
    std::optional<int> progress;
    QString title;
    HubRow* row = nullptr;

    void Members(Saved& saved) {
        saved("Progress", progress);
        saved("Title", title);
    }
};

struct HubRow {
    std::vector<std::pair<QString, QString>> properties;
    std::vector<std::shared_ptr<Tile>> tiles;

    void Members(Saved& saved) {
        saved("Properties", properties);
        saved("Tiles", tiles);
        for (const auto& tile : tiles) tile->row = this;
    }
};

struct Player {
    TavuNet::PlayerControllable controllable;
    bool isMuted = false;
    std::optional<std::chrono::milliseconds> limit;
    QStringList names;
    std::shared_ptr<HubRow> row;
    TavuNet::MediaType type = TavuNet::MediaType::Invalid;
    double volume = 1;

    void Members(Saved& saved) {
        saved("Controllable", controllable);
        saved("IsMuted", isMuted);
        saved("Limit", limit);
        saved("Names", names);
        saved("Row", row);
        saved("Type", type);
        saved("Volume", volume);
    }
};

template <class Object>
QByteArray Write(Object object) {
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    Saved::Write(file, object);
    return file.data();
}

template <class Object>
Object Read(QByteArray text) {
    QBuffer file(&text);
    file.open(QIODevice::ReadOnly);
    Object object;
    Saved::Read(file, object);
    return object;
}

Player ReadMembers(const QByteArray& members) { return Read<Player>("<Player>" + members + "</Player>"); }

}  // namespace

TEST(Saved, HasTheDataContractForm) {
    using namespace std::chrono_literals;
    const auto row = std::make_shared<HubRow>();
    row->properties = {{"size", "1"}};
    row->tiles = {std::make_shared<Tile>(Tile{.title = "Rock & <Roll>"})};
    const Player player{.controllable = TavuNet::PlayerControl::Volume | TavuNet::PlayerControl::Shuffle,
                        .isMuted = true,
                        .limit = 90min,
                        .names = {"den", ""},
                        .row = row,
                        .type = TavuNet::MediaType::Music,
                        .volume = 0.1};
    QByteArray text = Write(player);
    text = text.mid(text.indexOf('>') + 1);
    EXPECT_EQ(text.toStdString(),
              "<Controllable>Volume Shuffle</Controllable>"
              "<IsMuted>true</IsMuted>"
              "<Limit>PT1H30M</Limit>"
              "<Names><a:string>den</a:string><a:string></a:string></Names>"
              "<Row>"
              "<Properties><a:KeyValueOfstringstring><a:Key>size</a:Key><a:Value>1</a:Value>"
              "</a:KeyValueOfstringstring></Properties>"
              "<Tiles><Tile><Progress i:nil=\"true\"/><Title>Rock &amp; &lt;Roll&gt;</Title></Tile></Tiles>"
              "</Row>"
              "<Type>Music</Type>"
              "<Volume>0.1</Volume>"
              "</Player>");
}

TEST(Saved, BringsBackWhatWasWritten) {
    using namespace std::chrono_literals;
    const QString title = QStringLiteral(" Blue\r\n<Harbour> \u00fc\U0001F3B5 ");
    const auto row = std::make_shared<HubRow>();
    row->tiles = {std::make_shared<Tile>(Tile{12, title}), std::make_shared<Tile>()};
    const Player player = Read<Player>(Write(Player{.controllable = TavuNet::PlayerControl::Stop,
                                                    .limit = -(26h + 3s + 250ms),
                                                    .row = row,
                                                    .type = TavuNet::MediaType::Photo,
                                                    .volume = 1e-7}));

    EXPECT_EQ(player.controllable, TavuNet::PlayerControl::Stop);
    EXPECT_EQ(player.limit, -(26h + 3s + 250ms));
    EXPECT_EQ(player.type, TavuNet::MediaType::Photo);
    EXPECT_EQ(player.volume, 1e-7);
    ASSERT_EQ(player.row->tiles.size(), 2);
    EXPECT_EQ(player.row->tiles[0]->title, title);
    EXPECT_EQ(player.row->tiles[0]->progress, 12);
    EXPECT_EQ(player.row->tiles[0]->row, player.row.get());
    EXPECT_TRUE(player.row->tiles[1]->title.isNull());
}

TEST(Saved, KeepsWhatItCanUse) {
    const Player player = ReadMembers(
        "<Volume>loud</Volume>"
        "<Tomorrow><Names>no</Names></Tomorrow>"
        "<Type>Hologram</Type>"
        "<Names><string>den</string><int>5</int></Names>"
        "<Row><Tiles><Tile><Progress>much</Progress></Tile></Tiles></Row>"
        "<Limit>soon</Limit>"
        "<IsMuted>true</IsMuted>");
    EXPECT_EQ(player.volume, 1);
    EXPECT_EQ(player.type, TavuNet::MediaType::Invalid);
    EXPECT_EQ(player.names, QStringList("den"));
    EXPECT_EQ(player.row->tiles.at(0)->progress, std::nullopt);
    EXPECT_EQ(player.limit, std::nullopt);
    EXPECT_TRUE(player.isMuted);
}

TEST(Saved, LeavesOutCharactersThatWouldSpoilTheFile) {
    const Tile tile{.title = QString("Night") + QChar(1) + QChar(0) + QChar(0xFFFE) + QChar(0xD800) + " Train"};
    EXPECT_TRUE(Read<Tile>(Write(tile)).title.startsWith("Night"));
    EXPECT_TRUE(Read<Tile>(Write(tile)).title.endsWith(" Train"));
}

TEST(Saved, RefusesHalfAFileAndThatOfAnother) {
    const QByteArray text = Write(Player{.names = {"den"}});
    for (const qsizetype length : {qsizetype(0), qsizetype(20), text.indexOf("den"), text.size() - 1})
        EXPECT_THROW(Read<Player>(text.left(length)), TavuNet::XmlException) << length;
    EXPECT_THROW(Read<Tile>(text), TavuNet::XmlException);
}
