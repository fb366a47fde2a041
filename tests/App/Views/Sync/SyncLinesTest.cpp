#include <App/Views/Sync/SyncStatusPageItemDataSource.h>
#include <App/Views/Sync/SyncSubItemDataSource.h>
#include <Support/Await.h>
#include <Support/Containers.h>

using namespace Tavu;
using namespace TavuNet;

namespace {

SyncedContent Read(const QByteArray& parts) {
    const auto item = ReadItem("<Video type='episode' ratingKey='5' index='5' parentIndex='2' title='Rain'><Media>" +
                               parts + "</Media></Video>");
    return {item, item->Media().front(), "5"};
}
std::shared_ptr<SyncSubItemDataSource> MakeLine(const QByteArray& parts) {
    return Async::Make<SyncSubItemDataSource>(Read(parts));
}
QString Describe(const SyncLineDataSource& line) {
    return QStringLiteral("%1%2 %3/%4")
        .arg(line.Status(), line.IsStatusHighlighted() ? "!" : "")
        .arg(line.Progress())
        .arg(line.ProgressMaximum());
}
PartTransferProgress Transfer(int part, qint64 progress, qint64 size) {
    return {{.media = {.ratingKey = "5", .partCount = 2}, .partIndex = part}, progress, size};
}

constexpr auto here = "<Part transcodeState='transcodedComplete'/>";
constexpr auto ready = "<Part transcodeState='Transcoded'/>";
constexpr auto pending = "<Part transcodeState='pending'/>";

}  // namespace

TEST(SyncLines, SayWhatStandsInTheWay) {
    const std::pair<QByteArray, QString> cases[] = {
        {"", "unknown! 0/1"},
        {here, "sync complete 2/2"},
        {QByteArray(here) + ready, "awaiting transfer! 3/4"},
        {QByteArray(ready) + pending, "pending 1/4"},
        {QByteArray("<Part transcodeState='failed' transcodeStateContext='ioError'/>") + pending, "i/o error! 0/4"},
        {"<Part transcodeState='failed' transcodeStateContext='bedtime'/>", "unknown error! 0/2"},
        {"<Part/>", "unknown error! 0/2"},
    };
    for (const auto& [parts, expected] : cases) EXPECT_EQ(Describe(*MakeLine(parts)), expected) << parts.toStdString();
    EXPECT_EQ(MakeLine(here)->Title(), "S2 · E5 - Rain");
}

TEST(SyncLines, FollowTheServerAndTheTransfer) {
    const auto line = MakeLine(QByteArray(pending) + pending);
    EXPECT_FALSE(line->SetConvertingJob(ReadItem("<TranscodeJob type='transcode' partIndex='0' progress='40'/>")));
    EXPECT_EQ(Describe(*line), "converting! 0.4/4");
    EXPECT_TRUE(line->SetConvertingJob(ReadItem("<TranscodeJob type='transcode' partIndex='1' progress='-1'/>")));
    EXPECT_EQ(Describe(*line), "converting! 1/4");
    EXPECT_TRUE(line->SetConvertingJob(nullptr)) << "the server has newer numbers";
    EXPECT_EQ(Describe(*line), "awaiting transfer! 2/4");
    line->Update(Read(QByteArray(ready) + pending));

    line->ShowTransfer(Transfer(0, 0, 0));
    EXPECT_EQ(Describe(*line), "transferring! 1/4") << "a server that does not tell the size";
    line->EndPart(0, SyncTransferOutcome::Success);
    line->ShowTransfer(Transfer(1, 25, 100));
    EXPECT_EQ(Describe(*line), "transferring! 3.25/4");

    line->EndTransfer(SyncTransferOutcome::DiskFull);
    line->ShowTransfer(Transfer(1, 0, 100));
    line->EndTransfer(SyncTransferOutcome::NetworkError);
    EXPECT_EQ(line->Status(), "transfer failed: out of disk space") << "the most severe failure stays";
    line->SetWorstTransferOutcome(SyncTransferOutcome::Success);
    line->EndTransfer(SyncTransferOutcome::Cancelled);
    EXPECT_EQ(Describe(*line), "pending 2/4");
    line->EndTransfer(SyncTransferOutcome::Success);
    EXPECT_EQ(Describe(*line), "sync complete 4/4") << "downloaded before, and only acknowledged now";
}

TEST(SyncLines, LackNothingWhenNothingIsUnwatched) {
    const auto isFull = [](const TavuSyncItem& item) {
        const auto line = Async::Make<SyncStatusPageItemDataSource>(item);
        return line->Progress() == line->ProgressMaximum();
    };
    TavuSyncItem show{.state = TavuSyncItemState::Complete, .itemsCount = 0, .unwatched = true};
    EXPECT_TRUE(isFull(show));
    show.state = TavuSyncItemState::Pending;
    EXPECT_FALSE(isFull(show)) << "the server has yet to look";
}
