#include <App/Pages/NavigationHelper.h>
#include <App/Views/Shell/BlankPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <StandIn/MediaServer.h>

using namespace Tavu;

/// The shell around a page of a show, which says itself what it wants.
class PageWishesTest : public WindowTest {
protected:
    void SetUp() override {
        NavigationHelper::RegisterPage({"ShowPage", QUrl::fromLocalFile(FIXTURES "/pages/ItemPage.qml"),
                                        NavigationPage::ShowPage, [] { return Async::Make<BlankPage>(); }});
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
        ASSERT_TRUE(Eventually([&] { return IsShown("Continue watching") && IsShown("Movies"); }));
        Await(Page().NavigateSafelyAsync(NavigationPage::ShowPage, {}));
        ASSERT_TRUE(Eventually([&] { return IsShown("Play"); }));
    }

    static PageBase& Page() { return dynamic_cast<PageBase&>(*PageNavigation::Current()); }
    /// Adds a command that notes where its button was.
    std::shared_ptr<Command> AddCommand(const char* text, PageCommands::Place place = PageCommands::Place::Bar) {
        auto command = Async::Make<Command>(QString(text).toLower(), text, "film");
        QObject::connect(command.get(), &Command::triggered, [this](const QRectF& at) { button = at; });
        Page().Wishes().Commands()->Add(command, place);
        return command;
    }

    StandIn::MediaServer server;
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
    TakePicture(Window(), "shell-folded");

    QTest::keyClick(&Window(), Qt::Key_Left, Qt::AltModifier);
    EXPECT_TRUE(Eventually([&] { return IsShown("Refresh") && IsShown("Libraries") && !IsShown("Shuffle"); }));
    QTest::keyClick(&Window(), Qt::Key_Right, Qt::AltModifier);
    EXPECT_TRUE(Eventually(areMet));
    EXPECT_EQ(Page().Wishes().Trail().Titles(), (QStringList{"Home", "The Varne Inquiry"}));
    Page().Wishes().Trail().GoTo(0);
    EXPECT_TRUE(Eventually([&] { return IsShown("Refresh"); }));
}
