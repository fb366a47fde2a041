#include "PopupWindow.h"

#include <App/Popups/FlyoutContainer.h>

using namespace Tavu;

namespace {

class Panel : public FlyoutDataSource {
    Q_OBJECT

public:
    explicit Panel(QString header) : header_(std::move(header)) {}

    QUrl View() const override { return QUrl::fromLocalFile(FIXTURES "/popups/Panel.qml"); }
    QString GetHeader() const override { return header_; }
    void OnFlyoutLoaded() override { told << "loaded"; }
    void OnFlyoutUnloaded() override { told << "unloaded"; }
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token) override {
        if (parameter.has_value()) told << std::any_cast<QString>(parameter);
        co_return;
    }

    QStringList told;

private:
    const QString header_;
};

class OtherPanel : public Panel {
    Q_OBJECT

public:
    using Panel::Panel;
};

}  // namespace

class SidePanels : public PopupWindow {
protected:
    Async::Task<bool> Open(std::shared_ptr<Panel> panel, FlyoutContainer::Opening opening = {}) {
        return FlyoutContainer::DisplayFlyoutAsync(panel, opening, visit.get_token());
    }
    /// In its place, with everything in it.
    bool IsOpen(const QString& heading) {
        return Eventually([&] {
            const auto* text = Find(heading);
            return text && text->mapToScene({}).x() == 900 - 12 - 400 + 24;
        });
    }

    std::stop_source visit;
};

TEST_F(SidePanels, AreOpenOneAtATime) {
    const auto settings = Async::Make<Panel>("Settings");
    const auto servers = Async::Make<OtherPanel>("Servers");
    const auto first = Open(settings, {.parameter = QString("Account")});
    ASSERT_TRUE(IsOpen("Settings"));
    EXPECT_EQ(Find("All results"), window->activeFocusItem());
    EXPECT_EQ(settings->told.join(' '), "Account loaded");
    TakePicture(*window, "panel");

    const auto second = Open(servers);
    EXPECT_TRUE(Await(first)) << "it was shown";
    ASSERT_TRUE(IsOpen("Servers"));
    EXPECT_TRUE(Eventually([&] { return !IsShown("Settings"); }));
    EXPECT_EQ(settings->told.join(' '), "Account loaded unloaded");

    EXPECT_FALSE(Await(Open(Async::Make<OtherPanel>("Servers")))) << "asking again closes it";
    EXPECT_TRUE(Await(second));
    EXPECT_TRUE(IsPageBack() && IsPageFree());

    const auto again = Open(settings);
    EXPECT_TRUE(IsOpen("Settings")) << "with the data that it had";
    visit.request_stop();
    EXPECT_THROW(Await(again), Async::OperationCanceled);
    EXPECT_TRUE(IsPageBack() && IsPageFree());
}

TEST_F(SidePanels, GoInEveryWayThatPeopleTry) {
    const struct {
        const char* what;
        std::function<void()> leave;
    } ways[] = {
        {"the button", [&] { Click(*Find("Close")); }},
        {"Escape", [&] { QTest::keyClick(window, Qt::Key_Escape); }},
        {"Alt and Left", [&] { QTest::keyClick(window, Qt::Key_Left, Qt::AltModifier); }},
        {"a press outside", [&] { Click(*button); }},
        {"the mouse's way back", [&] { QTest::mouseClick(window, Qt::BackButton, {}, {800, 500}); }},
    };
    for (const auto& [what, leave] : ways) {
        const auto end = Open(Async::Make<Panel>("Settings"));
        ASSERT_TRUE(IsOpen("Settings"));
        Click(*window->findChild<QQuickItem*>("title"));
        EXPECT_TRUE(FlyoutContainer::Open()) << "the title bar is free";
        leave();
        EXPECT_TRUE(Eventually([&] { return end.IsDone(); })) << what;
        EXPECT_TRUE(IsPageBack() && IsPageFree()) << what;
    }
    EXPECT_EQ(button->property("clicks"), 0);
}

TEST_F(SidePanels, LeaveTheKeyboardToWhoeverTypes) {
    const auto end = Open(Async::Make<Panel>("Search"), {.keepFocus = true});
    ASSERT_TRUE(IsOpen("Search"));
    QTest::keyClick(window, Qt::Key_Return);
    Click(*button);
    EXPECT_EQ(button->property("clicks"), 2);
    EXPECT_TRUE(FlyoutContainer::Open());
    TakePicture(*window, "panel-search");
    QTest::keyClick(window, Qt::Key_Escape);
    EXPECT_TRUE(Await(end));
    EXPECT_TRUE(IsPageBack());
}

#include "FlyoutContainerTest.moc"
