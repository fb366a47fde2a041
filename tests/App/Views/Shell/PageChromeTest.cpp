#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Views/Shell/BlankPage.h>
#include <App/Views/Shell/TavuShell.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <StandIn/MediaServer.h>
#include <Support/Places.h>

using namespace Tavu;

/// The shell around the page of a show, which sets its `PageChrome`.
class PageChromeTest : public WindowTest {
protected:
    void SetUp() override {
        NavigationHelper::RegisterPage({"ShowPage", QUrl::fromLocalFile(Fixture("pages/ItemPage.qml")),
                                        NavigationPage::ShowPage, [] { return Async::Make<BlankPage>(); }});
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
        ASSERT_TRUE(Eventually([&] { return IsShown("Continue watching") && IsShown("Movies"); }));
        Await(Page().NavigateSafelyAsync(NavigationPage::ShowPage, {}));
        ASSERT_TRUE(Eventually([&] { return IsShown("Play"); }));
    }

    static PageBase& Page() { return dynamic_cast<PageBase&>(*PageNavigation::Current()); }
    /// Adds a command that records where its button was.
    std::shared_ptr<Command> AddCommand(const char* text, PageCommands::Place place = PageCommands::Place::Bar) {
        auto command = Async::Make<Command>(QString(text).toLower(), text, "film");
        QObject::connect(command.get(), &Command::triggered, [this](const QRectF& at) { button = at; });
        Page().Chrome().Commands()->Add(command, place);
        return command;
    }

    StandIn::MediaServer server;
    QRectF button;
};

TEST_F(PageChromeTest, AreThereAgainWhenTheUserComesBack) {
    Page().Chrome().Trail().Show({NavigationItem(QString()), NavigationItem("The Varne Inquiry")});
    Page().Chrome().SetMenuState(PageChrome::MenuState::Folded);
    AddCommand("Shuffle");
    const auto areMet = [&] {
        return IsShown("The Varne Inquiry") && IsShown("Home") && IsShown("Shuffle") && !IsShown("Libraries");
    };
    ASSERT_TRUE(Eventually(areMet));
    TakeFinishedPicture("shell-folded");

    QTest::keyClick(&Window(), Qt::Key_Left, Qt::AltModifier);
    EXPECT_TRUE(Eventually([&] { return IsShown("Refresh") && IsShown("Libraries") && !IsShown("Shuffle"); }));
    QTest::keyClick(&Window(), Qt::Key_Right, Qt::AltModifier);
    EXPECT_TRUE(Eventually(areMet));
    EXPECT_EQ(Page().Chrome().Trail().Titles(), (QStringList{"Home", "The Varne Inquiry"}));
    Page().Chrome().Trail().GoTo(0);
    EXPECT_TRUE(Eventually([&] { return IsShown("Refresh"); }));
}

TEST_F(PageChromeTest, SayWhichCommandsAreInTheBar) {
    using enum PageCommands::Place;
    const auto shuffle = AddCommand("Shuffle");
    AddCommand("Trailer", NarrowBar);
    AddCommand("Delete", More);
    AddCommand("Versions", More);
    const auto placeOf = [&](const char* text) {
        const auto* item = Find(text);
        return item->mapRectToScene({0, 0, item->width(), item->height()});
    };
    ASSERT_TRUE(Eventually([&] { return IsShown("More") && placeOf("Shuffle").right() <= placeOf("More").x(); }));
    EXPECT_FALSE(IsShown("Trailer") || IsShown("Delete"));
    Press("Shuffle");
    EXPECT_EQ(button, placeOf("Shuffle"));

    shuffle->SetHidden(true);
    EXPECT_FALSE(IsShown("Shuffle"));
    const auto own = Page().Chrome().Commands();
    Page().Chrome().SetCommands(Async::Make<PageCommands>());
    AddCommand("Upload");
    EXPECT_TRUE(IsShown("Upload") && !IsShown("More"));
    Page().Chrome().SetCommands(nullptr);
    EXPECT_FALSE(IsShown("Upload"));
    Page().Chrome().SetCommands(own);
    shuffle->SetHidden(false);
    EXPECT_TRUE(IsShown("Shuffle") && IsShown("More"));

    Window().resize(420, 800);
    ASSERT_TRUE(Eventually([&] { return IsShown("Trailer") && placeOf("More").bottom() == 800; }));
    EXPECT_LT(placeOf("Trailer").x(), placeOf("Shuffle").x());
    Click(*Find("More"));
    ASSERT_TRUE(Eventually([&] { return IsShown("Delete") && placeOf("Delete").y() > placeOf("Versions").y(); }));
    TakePicture(Window(), "shell-commands-narrow");
    Click(*Find("Delete"));
    EXPECT_EQ(button, placeOf("More"));

    Window().resize(360, 800);
    for (const char* name : {"Edit", "Add a connection"}) AddCommand(name, NarrowBar);
    const auto isWhole = [&](const char* name) { return IsShown(name) && !Find(name)->property("truncated").toBool(); };
    EXPECT_TRUE(Eventually([&] {
        return std::ranges::all_of(std::array{"Trailer", "Edit", "Add a connection", "Shuffle", "More"}, isWhole);
    })) << "short names leave room for long ones";
    TakePicture(Window(), "shell-commands-tight");
}

TEST_F(PageChromeTest, GiveThePageTheWholeWindow) {
    Page().Chrome().Trail().Show({NavigationItem("The Varne Inquiry")});
    Page().Chrome().SetMenuState(PageChrome::MenuState::Hidden);
    EXPECT_TRUE(Eventually([&] { return !IsShown("Libraries") && !IsShown("The Varne Inquiry"); }));
    Page().GoBack();
    EXPECT_TRUE(Eventually([&] { return IsShown("Libraries") && IsShown("Refresh"); }));
}

TEST_F(PageChromeTest, MarkTheirSectionInTheMenu) {
    const auto* shell = dynamic_cast<TavuShell*>(Interface().RootFrame().CurrentPage());
    const auto marked = [&] {
        const auto* entry = shell->DataSource().Menu().SelectedLibrarySection();
        return entry ? entry->Title() : QString();
    };
    EXPECT_EQ(marked(), "Home") << "the page from which the user came";
    const auto shows = Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/2/all"));
    const auto section = LibrarySections::Find(shows->Get("librarySectionUUID"));
    ASSERT_TRUE(section);
    Page().Chrome().Trail().Show({NavigationItem::ForSectionOf(*shows), NavigationItem("The Varne Inquiry")});
    EXPECT_EQ(marked(), "Shows") << "the library that the trail names";
    shows->Set("librarySectionUUID", "elsewhere");
    Page().Chrome().Trail().Show({NavigationItem::ForSectionOf(*shows), NavigationItem("The Varne Inquiry")});
    EXPECT_EQ(marked(), "") << "a library that is not in this menu";
    Page().Chrome().Trail().Show({});
    Page().Chrome().SetSection(section);
    EXPECT_EQ(marked(), "Shows");

    const StandIn::MediaServer cabin({.address = "127.0.0.4"}, {.name = "Cabin"});
    const auto away = TavuNet::TavuClient(std::make_shared<TavuNet::TavuConnection>(cabin.Url()));
    Page().Chrome().SetSection(Await(away.GetContainerAsync("/library/sections"))->Children()[0]);
    EXPECT_EQ(marked(), "Home") << "another server has sections of the same numbers";
    Page().GoBack();
    EXPECT_EQ(marked(), "Home");
}
