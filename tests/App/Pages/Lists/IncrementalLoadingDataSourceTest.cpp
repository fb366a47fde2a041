#include <App/Model/Items/TavuItemDataSource.h>
#include <App/Pages/Lists/SimpleIncrementalLoadingPageDataSource.h>
#include <Foundation/Servers/OpenServer.h>
#include <Net/Devices/TavuServerManager.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>

using namespace Tavu;

namespace {

struct FilmsData : SimpleIncrementalLoadingPageDataSource<TavuItemDataSource> {
    using IncrementalLoadingCollectionDataSource::SetItems;
    using SimpleIncrementalLoadingPageDataSource::RestoreItems;
    using SimpleIncrementalLoadingPageDataSource::SaveItems;
    using SimpleIncrementalLoadingPageDataSource::SetClient;

    QString Address() const override { return "/library/sections/1/all"; }
    std::shared_ptr<TavuItemDataSource> CreateItem(const std::shared_ptr<TavuNet::TavuItem>& item) override {
        return Async::Make<TavuItemDataSource>(item);
    }
    void OnContainerLoaded(const TavuNet::TavuContainer&) override { ++containers; }

    int containers = 0;
};

struct IncrementalLoadingDataSourceTest : testing::Test {
    IncrementalLoadingDataSourceTest() {
        data->SetClient(TavuNet::TavuClient::FromAbsoluteUrl(server.Url().toString()));
        QObject::connect(data.get(), &BindableBase::loadingOutOfBand, [this] { ++loads; });
        QObject::connect(data.get(), &BindableBase::loadedOutOfBand, [this] { --loads; });
        QObject::connect(data.get(), &BindableBase::errorLoadingOutOfBand, [this] { --loads, ++errors; });
    }

    TavuNet::TavuServerManager serverManager;
    StandIn::MediaServer server;
    const std::shared_ptr<FilmsData> data = Async::Make<FilmsData>();
    int loads = 0;  ///< under way, as the page sees it
    int errors = 0;
};

}  // namespace

TEST_F(IncrementalLoadingDataSourceTest, CanBeRetriedAndLoadedAgainAfterAFailure) {
    std::atomic<bool> isBroken = true;
    server.Disturb("/library/**", [&](HttpAnswer& answer) { answer.hangsUp = isBroken; });
    Await(data->LoadStateAsync({}, {}));
    EXPECT_TRUE(Eventually([&] { return errors == 1; }));
    EXPECT_EQ(loads, 0);

    isBroken = false;
    Await(data->RetryLastIncrementalLoad({}));
    const int count = data->Items()->Count();
    EXPECT_GT(count, 0);

    auto* const items = data->Items();
    Await(data->RefreshStateAsync({}));
    EXPECT_EQ(items, data->Items()) << "views keep their list";
    EXPECT_TRUE(Eventually([&] { return data->containers == 2 && loads == 0; }));
    EXPECT_EQ(items->Count(), count);

    isBroken = true;
    Await(data->RefreshStateAsync({}));
    EXPECT_TRUE(Eventually([&] { return errors == 2; }));
    EXPECT_EQ(items->Count(), count) << "what was there stays";
    isBroken = false;
    Await(data->RetryLastIncrementalLoad({}));
    EXPECT_EQ(data->containers, 3);
    EXPECT_EQ(items->Count(), count);
}

TEST_F(IncrementalLoadingDataSourceTest, LoadsWhenPeopleComeBackAndNothingIsThere) {
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Await(data->LoadStateAsync({}, {}));
    EXPECT_TRUE(Eventually([&] { return errors == 1; }));
    const auto restored = Async::Make<FilmsData>();
    restored->SetClient(TavuNet::TavuClient::FromAbsoluteUrl(server.Url().toString()));
    restored->RestoreItems(data->SaveItems());

    server.EndDisturbances();
    for (const auto& films : {data, restored}) {
        films->OnResumedState();
        EXPECT_TRUE(Eventually([&] { return films->Items()->Count() > 0; }));
    }
}

TEST_F(IncrementalLoadingDataSourceTest, IsNotBusyWithAListThatHasGone) {
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.haltAfter = 10; });
    Await(data->LoadStateAsync({}, {}));
    EXPECT_TRUE(Eventually([&] { return loads == 1; }));
    data->SetItems(nullptr);
    EXPECT_EQ(loads, 0);
}

TEST_F(IncrementalLoadingDataSourceTest, GoesOnAfterARestart) {
    Await(OpenServerAsync(server.Url().toString(), {}));
    // The connection of the last run does not work any more.
    const auto lost = std::make_shared<TavuNet::TavuConnection>(QUrl("http://127.0.0.1:1"));
    lost->SetDevice(serverManager.PrimaryServer());
    const auto client = std::make_shared<const TavuNet::TavuClient>(lost);
    for (const bool knowsWindows : {true, false}) {
        SCOPED_TRACE(knowsWindows);
        if (!knowsWindows)
            server.On("/library/sections/1/all",
                      HttpAnswer::Xml("<MediaContainer identifier='com.tavuapp.plugins.library'>"
                                      "<Video key='/1' type='movie'/><Video key='/2' type='movie'/></MediaContainer>"));
        data->SetClient(client);
        Await(data->LoadStateAsync({}, {}));
        while (!data->Items()->Count() || data->Items()->HasMoreItems()) Await(data->Items()->LoadMoreItemsAsync());

        const auto restored = Async::Make<FilmsData>();
        restored->SetClient(client);
        restored->RestoreItems(data->SaveItems());
        while (restored->Items()->HasMoreItems()) Await(restored->Items()->LoadMoreItemsAsync());
        EXPECT_EQ(restored->Items()->Count(), data->Items()->Count());
        EXPECT_TRUE((*restored->Items())[0]->Item()->IsLibraryItem());
    }
}
