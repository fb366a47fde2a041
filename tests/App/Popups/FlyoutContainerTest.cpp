#include "PopupWindow.h"

#include <App/Popups/FlyoutContainer.h>
#include <App/Popups/GenericProgressPopup.h>
#include <Support/Places.h>

using namespace Tavu;

namespace {

class Panel : public FlyoutDataSource {
    Q_OBJECT

public:
    explicit Panel(QString header) : header_(std::move(header)) {}

    QUrl View() const override { return QUrl::fromLocalFile(Fixture("popups/Panel.qml")); }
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
    /// Waits until the panel is in its place, with everything in it.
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
    EXPECT_TRUE(Await(first)) << "the panel was open";
    ASSERT_TRUE(IsOpen("Servers"));
    EXPECT_TRUE(Eventually([&] { return !IsShown("Settings"); }));
    EXPECT_EQ(settings->told.join(' '), "Account loaded unloaded");

    EXPECT_FALSE(Await(Open(Async::Make<OtherPanel>("Servers")))) << "opening the same panel again closes it";
    EXPECT_TRUE(Await(second));
    EXPECT_TRUE(IsPageBack() && IsPageFree());

    const auto again = Open(settings);
    EXPECT_TRUE(IsOpen("Settings")) << "the panel keeps its data";
    visit.request_stop();
    EXPECT_THROW(Await(again), Async::OperationCanceled);
    EXPECT_TRUE(IsPageBack() && IsPageFree());
}

TEST_F(SidePanels, StandWhereTheWindowEnds) {
    const struct {
        const char* what;
        int width;
        bool isMirrored;
        QRectF place;
    } cases[] = {
        {"right", 900, false, {488, 40, 400, 548}},
        {"left", 900, true, {12, 40, 400, 548}},
        {"everywhere", 360, false, {0, 40, 360, 560}},
    };
    for (const auto& [what, width, isMirrored, place] : cases) {
        window->resize(width, 600);
        window->setProperty("isMirrored", isMirrored);
        const auto end = Open(Async::Make<Panel>("Settings"));
        ASSERT_TRUE(Eventually([&] { return IsShown("Settings"); }));
        const auto* panel = Find("Settings")->parentItem();
        EXPECT_TRUE(Eventually([&] { return panel->mapRectToScene(panel->boundingRect()) == place; })) << what;
        TakePicture(*window, QString("panel-") + what);
        FlyoutContainer::CloseFlyouts();
        EXPECT_TRUE(Await(end) && IsPageFree());
    }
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
        EXPECT_TRUE(FlyoutContainer::Shown()) << "a press on the title bar closes nothing";
        Click(*Find("Settings"));
        EXPECT_TRUE(FlyoutContainer::Shown()) << "a press beside the panel's controls is not outside";
        leave();
        EXPECT_TRUE(Eventually([&] { return end.IsDone(); })) << what;
        EXPECT_TRUE(IsPageBack() && IsPageFree()) << what;
    }
    EXPECT_EQ(button->property("clicks"), 0);
}

TEST_F(SidePanels, StayOpenUnderAPopupOfTheirOwn) {
    const auto end = Open(Async::Make<Panel>("Settings"));
    ASSERT_TRUE(IsOpen("Settings"));
    const Async::Completion<std::any> work;
    const auto moving = Async::Make<GenericProgressPopup>("Moving your library", [&] { return work.Awaited(); });
    const auto moved = moving->ShowAsync({});
    ASSERT_TRUE(Eventually([&] { return IsShown("Moving your library"); }));
    EXPECT_TRUE(host->IsPopupOpen());
    QTest::keyClick(window, Qt::Key_Escape);
    EXPECT_FALSE(Await(moved).has_value());
    EXPECT_TRUE(Eventually([&] { return window->activeFocusItem() == Find("All results"); }));
    EXPECT_FALSE(host->IsPopupOpen()) << "a panel does not count as a popup";
    QTest::keyClick(window, Qt::Key_Escape);
    EXPECT_TRUE(Await(end));
    EXPECT_TRUE(IsPageBack());
}

TEST_F(SidePanels, LeaveTheKeyboardToWhoeverTypes) {
    const auto end = Open(Async::Make<Panel>("Search"), {.keepFocus = true});
    ASSERT_TRUE(IsOpen("Search"));
    QTest::keyClick(window, Qt::Key_Return);
    Click(*button);
    EXPECT_EQ(button->property("clicks"), 2);
    EXPECT_TRUE(FlyoutContainer::Shown());
    TakePicture(*window, "panel-search");
    FlyoutContainer::Shown()->TakeFocus();
    EXPECT_TRUE(Eventually([&] { return window->activeFocusItem() == Find("All results"); }));
    QTest::keyClick(window, Qt::Key_Escape);
    EXPECT_TRUE(Await(end));
    EXPECT_TRUE(IsPageBack() && IsPageFree());

    auto* menu = window->findChild<QQuickItem*>("menu");
    for (const bool isByKey : {true, false}) {
        const auto again = Open(Async::Make<Panel>("Search"), {.keepFocus = true});
        ASSERT_TRUE(IsOpen("Search"));
        if (isByKey) QTest::keyClick(window, Qt::Key_Escape);
        else Click(*menu);
        EXPECT_TRUE(Await(again)) << (isByKey ? "by key" : "by a press");
    }
    EXPECT_EQ(menu->property("clicks"), 1) << "the press beside the panel reached its button";

    const auto last = Open(Async::Make<Panel>("Search"), {.keepFocus = true});
    ASSERT_TRUE(IsOpen("Search"));
    window->resize(360, 640);
    EXPECT_TRUE(Eventually([&] { return window->activeFocusItem() == Find("All results"); }))
        << "the panel covers the page now, so it takes the focus";
    FlyoutContainer::CloseFlyouts();
    EXPECT_TRUE(Await(last));
}

#include "FlyoutContainerTest.moc"
