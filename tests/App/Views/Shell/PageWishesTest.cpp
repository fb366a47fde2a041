#include <App/Pages/NavigationHelper.h>
#include <App/UserInterface.h>
#include <App/Views/Shell/BlankPage.h>
#include <App/Views/Shell/TavuShell.h>
#include <Foundation/Foundation.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Servers/OpenServer.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>
#include <Support/Pictures.h>

using namespace Tavu;

/// The shell around a page of a show, which says itself what it wants.
class PageWishesTest : public testing::Test {
protected:
    void SetUp() override {
        NavigationHelper::RegisterPage({"ShowPage", QUrl::fromLocalFile(FIXTURES "/pages/ItemPage.qml"),
                                        NavigationPage::ShowPage, [] { return Async::Make<BlankPage>(); }});
        Await(OpenServerAsync(server.Url().toString(), {}));
        userInterface->NavigateToShell();
        ASSERT_TRUE(Eventually([&] { return IsShown("Continue watching") && IsShown("Movies"); }));
        Await(Page().NavigateSafelyAsync(NavigationPage::ShowPage, {}));
        ASSERT_TRUE(Eventually([&] { return IsShown("Play"); }));
    }

    static PageBase& Page() { return dynamic_cast<PageBase&>(*PageNavigation::Current()); }
    bool IsShown(const QString& text) { return FindByText(window.contentItem(), text) != nullptr; }
    /// Adds a command that notes where its button was.
    std::shared_ptr<Command> AddCommand(const char* text, PageCommands::Place place = PageCommands::Place::Bar) {
        auto command = Async::Make<Command>(QString(text).toLower(), text, "film");
        QObject::connect(command.get(), &Command::triggered, [this](const QRectF& at) { button = at; });
        Page().Wishes().Commands()->Add(command, place);
        return command;
    }

    Foundation foundation;
    TavuNet::TavuServerManager manager;
    StandIn::MediaServer server;
    const std::shared_ptr<UserInterface> userInterface = Async::Make<UserInterface>();
    QQuickWindow& window = userInterface->Window();
    QRectF button;
};

TEST_F(PageWishesTest, AreThereAgainWhenTheUserComesBack) {
    Page().Wishes().Trail().Show({NavigationItem(QString()), NavigationItem("The Varne Inquiry")});
    Page().Wishes().SetMenuState(PageWishes::MenuState::Folded);
    AddCommand("Shuffle");
    const auto areMet = [&] {
        return IsShown("The Varne Inquiry") && IsShown("Home") && IsShown("Shuffle") && !IsShown("Libraries");
    };
    ASSERT_TRUE(Eventually(areMet));
    QTest::qWait(400);
    TakePicture(window, "shell-folded");

    QTest::keyClick(&window, Qt::Key_Left, Qt::AltModifier);
    EXPECT_TRUE(Eventually([&] { return IsShown("Refresh") && IsShown("Libraries") && !IsShown("Shuffle"); }));
    QTest::keyClick(&window, Qt::Key_Right, Qt::AltModifier);
    EXPECT_TRUE(Eventually(areMet));
    EXPECT_EQ(Page().Wishes().Trail().Titles(), (QStringList{"Home", "The Varne Inquiry"}));
    Page().Wishes().Trail().GoTo(0);
    EXPECT_TRUE(Eventually([&] { return IsShown("Refresh"); }));
}

TEST_F(PageWishesTest, SayWhichCommandsAreInTheBar) {
    using enum PageCommands::Place;
    const auto shuffle = AddCommand("Shuffle");
    AddCommand("Trailer", NarrowBar);
    AddCommand("Delete", More);
    const auto placeOf = [&](const char* text) {
        const auto* item = FindByText(window.contentItem(), text);
        return item->mapRectToScene({0, 0, item->width(), item->height()});
    };
    ASSERT_TRUE(Eventually([&] { return IsShown("More") && placeOf("Shuffle").right() <= placeOf("More").x(); }));
    EXPECT_FALSE(IsShown("Trailer") || IsShown("Delete"));
    Click(*FindByText(window.contentItem(), "Shuffle"));
    EXPECT_EQ(button, placeOf("Shuffle"));

    shuffle->SetHidden(true);
    EXPECT_FALSE(IsShown("Shuffle"));
    const auto own = Page().Wishes().Commands();
    Page().Wishes().SetCommands(Async::Make<PageCommands>());
    AddCommand("Upload");
    EXPECT_TRUE(IsShown("Upload") && !IsShown("More"));
    Page().Wishes().SetCommands(nullptr);
    EXPECT_FALSE(IsShown("Upload"));
    Page().Wishes().SetCommands(own);
    shuffle->SetHidden(false);
    EXPECT_TRUE(IsShown("Shuffle") && IsShown("More"));

    window.resize(420, 800);
    ASSERT_TRUE(Eventually([&] { return IsShown("Trailer") && placeOf("More").bottom() == 800; }));
    EXPECT_LT(placeOf("Trailer").x(), placeOf("Shuffle").x());
    Click(*FindByText(window.contentItem(), "More"));
    ASSERT_TRUE(Eventually([&] { return IsShown("Delete"); }));
    TakePicture(window, "shell-commands-narrow");
    Click(*FindByText(window.contentItem(), "Delete"));
    EXPECT_EQ(button, placeOf("More"));
}

TEST_F(PageWishesTest, GiveThePageTheWholeWindow) {
    Page().Wishes().Trail().Show({NavigationItem("The Varne Inquiry")});
    Page().Wishes().SetMenuState(PageWishes::MenuState::Hidden);
    Page().Wishes().SetHeaderState(false);
    EXPECT_TRUE(Eventually([&] { return !IsShown("Libraries") && !IsShown("The Varne Inquiry"); }));
    Page().GoBack();
    EXPECT_TRUE(Eventually([&] { return IsShown("Libraries") && IsShown("Refresh"); }));
}

TEST_F(PageWishesTest, MarkTheirSectionInTheMenu) {
    const auto* shell = dynamic_cast<TavuShell*>(userInterface->RootFrame().CurrentPage());
    const auto marked = [&] { return shell->DataSource().Menu().SelectedLibrarySection()->Title(); };
    EXPECT_EQ(marked(), "Home") << "where the user came from";
    const auto shows = Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/2/all"));
    const auto section = LibrarySections::Find(shows->Get("librarySectionUUID"));
    ASSERT_TRUE(section);
    Page().Wishes().SetSection(section);
    EXPECT_EQ(marked(), "Shows");
    Page().GoBack();
    EXPECT_EQ(marked(), "Home");
}
