#include <Foundation/Sync/TavuSyncItem.h>
#include <Foundation/Sync/TranscodeState.h>

#include <gtest/gtest.h>

using namespace Tavu;
using namespace std::chrono_literals;

TEST(TavuSyncListTest, ReadsWhatItKnowsOfTheAnswer) {
    const auto list = TavuSyncList::FromXml(R"(<SyncList><New><SyncItems><SyncItem id="1"/></SyncItems></New>
        <SyncItems>
          <SyncItem title="nobody knows it"/>
          <SyncItem id="42" version="3" rootTitle="Tide" metadataType="episode"><Later><Server/></Later>
            <Server machineIdentifier="attic"/>
            <Status state="processing" itemsCount=" 10 " itemsReadyCount="x" itemsDownloadedCount="10" totalSize="5000000000"/>
            <Policy scope="duration" value="5400" unwatched="1"/>
            <Location uri="library://7/directory/%2Flibrary%2Fsections%2F1"/>
          </SyncItem>
        </SyncItems><Device id="1"/></SyncList>)");
    ASSERT_EQ(list.syncItems.size(), 1);
    const TavuSyncItem& item = list.syncItems.front();
    EXPECT_EQ(item.id, 42);
    EXPECT_EQ(item.serverId, "attic");
    EXPECT_EQ(item.state, TavuSyncItemState::Processing);
    EXPECT_FALSE(item.itemsReadyCount);
    EXPECT_TRUE(item.IsDownloaded() && item.unwatched);
    EXPECT_EQ(item.totalSize, 5'000'000'000);
    EXPECT_EQ(item.durationLimit, 90min);
    EXPECT_EQ(item.location->path, "/library/sections/1");
    EXPECT_TRUE(item.location->IsLibrarySection());
    EXPECT_EQ(item.ToDescription(), "Tide  - 10 episodes");
    EXPECT_FALSE(list.ItemsReady());

    for (const char* text :
         {"<MediaContainer/>", "<SyncList>",
          R"(<SyncList><SyncItems><SyncItem id="1"><Policy unwatched="yes"/></SyncItem></SyncItems></SyncList>)"})
        EXPECT_THROW(TavuSyncList::FromXml(text), TavuNet::XmlException) << text;
}

TEST(TavuSyncItemTest, KeepsALimitThatNobodyChanges) {
    using enum SyncItemLimitType;
    const struct {
        std::chrono::minutes time;
        SyncItemLimitType type;
        int count;
    } cases[] = {{2h, ByDurationHours, 2},
                 {45min, ByDurationMinutes, 45},
                 {90min, ByDurationMinutes, 90},
                 {24h, ByDurationHours, 24}};
    for (const auto& [time, type, count] : cases) {
        TavuSyncItem item{.durationLimit = time};
        const auto limit = SyncItemLimit::FromSyncItem(item);
        EXPECT_TRUE(limit.type == type && limit.count == count) << time.count();
        item.SetLimit(limit);
        EXPECT_EQ(item.durationLimit, time);
    }
    EXPECT_EQ(SyncItemLimit::FromSyncItem({.metadataType = TavuSyncItemMetadataType::Photo}).count, 100);
}

TEST(TranscodeStateTest, ThePartThatIsLeastFarDecidesUnlessOneFailed) {
    using enum TranscodeState;
    const struct {
        std::vector<const char*> parts;
        TranscodeState all;
        TranscodeStateContext context;
        bool needsAcknowledgement;
    } cases[] = {
        {{"DownloadedComplete", "Downloaded", "Transcoding"}, Transcoding, TranscodeStateContext::Good, true},
        {{"Failed", "Transcoding"}, Failed, TranscodeStateContext::IoError, false},
        {{"TranscodedComplete", "directplay"}, DirectPlay, TranscodeStateContext::Good, true},
        {{"Transcoded", "nonsense"}, Unknown, TranscodeStateContext::IoError, true},
    };
    for (const auto& [states, all, context, needsAcknowledgement] : cases) {
        const auto media = std::make_shared<TavuNet::TavuMedia>();
        for (const char* state : states) {
            const auto part = std::make_shared<TavuNet::TavuPart>();
            part->Set("transcodeState", state);
            part->Set("transcodeStateContext", "ioError");
            media->AddPart(part);
        }
        const auto combined = GetTranscodeState(*media);
        EXPECT_TRUE(combined && combined->state == all && combined->context == context) << states.back();
        EXPECT_EQ(NeedsTransferAcknowledgement(*media), needsAcknowledgement) << states.back();
    }
    EXPECT_FALSE(GetTranscodeState(*std::make_shared<TavuNet::TavuMedia>()));
}
