#include <App/Pages/NavigationHelper.h>
#include <App/UserInterface.h>
#include <App/Views/Shell/BlankPage.h>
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
