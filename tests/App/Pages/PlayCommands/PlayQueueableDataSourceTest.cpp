#include "ListPage.h"

#include <App/Pages/NavigationHelper.h>
#include <App/Views/Shell/BlankPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <StandIn/MediaServer.h>

using namespace Tavu;
using namespace TavuNet;

/// Somebody plays and queues what a page lists.
class PlayQueueableDataSourceTest : public WindowTest {
protected:
    void SetUp() override {
        NavigationHelper::RegisterPage<ListPage>(QUrl::fromLocalFile(FIXTURES "/pages/ListPage.qml"));
        for (const auto page : {NavigationPage::VideoPlayerPage, NavigationPage::VideoPlayQueuePage})
            NavigationHelper::RegisterPage({QString::number(int(page)),
                                            QUrl("qrc:/qt/qml/Tavu/App/Views/Shell/BlankPage.qml"), page,
                                            [] { return Async::Make<BlankPage>(); }});
        Start();
    }
    void Connect(const HttpServer& server) {
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
    }

    /// A page of what is below this item.
    void Open(const QString& container, const QString& title) {
        const auto items = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(container));
        const auto item = std::ranges::find(items->Children(), title, &TavuItem::GetTitle);
        ASSERT_NE(item, items->Children().end()) << title.toStdString();
        Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::SeasonPage, *item));
        ASSERT_TRUE(Eventually([] { return !Data().Items().IsEmpty(); }));
    }
    static ListPageDataSource& Data() { return dynamic_cast<ListPage&>(*PageNavigation::Current()).DataSource(); }
    static PlayQueueableDataSource& List() { return *Data().PlayCommands(); }
    void Choose(std::initializer_list<int> rows) {
        for (const int row : rows) List().Selection().Select(Data().Items()[row].get());
    }
    QStringList LinesOfMenu() {
        Press("Play queue");
        const auto flyout = dynamic_cast<PageBase&>(*PageNavigation::Current()).Wishes().Flyout();
        QStringList lines;
        for (const auto& command : flyout->Lines()) lines << (command->IsEnabled() ? "" : "-") + command->Text();
        flyout->Close();
        return lines;
    }

    static std::shared_ptr<PlayQueue> Queue() {
        return ApplicationPlayQueueManager::Current()->GetPlayQueue(MediaType::Video);
    }
    static QStringList TitlesOf(const TavuContainer::Items& items) {
        QStringList titles;
        for (const auto& item : items) titles << item->GetTitle();
        return titles;
    }
    static bool IsOn(NavigationPage page) {
        return Eventually([page] { return PageNavigation::Current()->Kind() == page; });
    }
};

TEST_F(PlayQueueableDataSourceTest, PlaysExactlyWhatIsChosen) {
    const StandIn::MediaServer server;
    Connect(server);
    Open("/library/sections", "Movies");
    Data().viewType = LibraryViewType::All;
    Choose({4, 1, 7});
    EXPECT_EQ(List().NumberOfItemsSelected(), 3);
    Press("Play queue");
    TakePicture(Window(), "menu-of-chosen-items");
    Press("Play Selected");
    ASSERT_TRUE(IsOn(NavigationPage::VideoPlayerPage));
    QStringList titles = TitlesOf(Queue()->GetContainer()->Children());
    PageNavigation::Current()->GoBack();
    QStringList expected;
    for (const int row : {1, 4, 7}) expected << Data().Items()[row]->Title();
    titles.sort();
    EXPECT_EQ(titles, expected);
    EXPECT_FALSE(List().HasSelectedItems()) << "the choice ends with the visit";
}
