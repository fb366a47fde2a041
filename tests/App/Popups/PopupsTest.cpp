#include "PopupWindow.h"

#include <App/Pages/PageBase.h>
#include <App/Popups/GenericProgressPopup.h>
#include <App/Popups/Toast.h>
#include <App/Popups/TryOrTell.h>
#include <App/Window/InputMode.h>
#include <Async/Scope.h>
#include <Support/Places.h>
#include <Support/PrivateBus.h>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <QStyleHints>

using namespace Tavu;

namespace {

/// A form, whose text the user does not want to type again.
class Form : public ModalDialog<bool> {
public:
    QUrl View() const override { return QUrl::fromLocalFile(Fixture("popups/Form.qml")); }
    bool CanBeDismissed() const override { return !isBusy; }

    bool isBusy = false;
};

/// A desktop that shows notifications. The user clicks or closes each at once, unless `isAway` is set.
class Desktop : public QDBusVirtualObject {
public:
    explicit Desktop(const QString& bus) : bus_(QDBusConnection::connectToBus(bus, "desktop")) {
        bus_.registerVirtualObject(path, this);
        bus_.registerService(name);
    }
    ~Desktop() override { QDBusConnection::disconnectFromBus("desktop"); }

    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override {
        if (message.member() == "CloseNotification") return ++withdrawn;
        shown = message.arguments().value(4).toString();
        bus.send(message.createReply(number));
        if (isAway) return true;
        if (isClicking) Click(number);
        else bus_.send(QDBusMessage::createSignal(path, name, "NotificationClosed") << number << 2u);
        return true;
    }
    void Click(uint notification) {
        bus_.send(QDBusMessage::createSignal(path, name, "ActionInvoked") << notification << "default");
    }

    QString shown;
    uint number = 5;
    bool isClicking = true;
    bool isAway = false;
    int withdrawn = 0;

private:
    static inline const QString path = "/org/freedesktop/Notifications";
    static inline const QString name = "org.freedesktop.Notifications";
    QDBusConnection bus_;
};

}  // namespace

class Popups : public PopupWindow {
protected:
    /// The outermost item of the form; null before it is open.
    QQuickItem* Card() {
        QQuickItem* item = Find("Send");
        while (item && item->objectName() != "form") item = item->parentItem();
        return item;
    }
    /// Clicks at `time`, unlike QTest, whose clicks never make a double click.
    void ClickAt(QPoint place) {
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
            qt_handleMouseEvent(window, place, window->mapToGlobal(place),
                                type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton, type,
                                {}, time);
        QCoreApplication::processEvents();
    }

    int time = 1'000'000;
};

TEST_F(Popups, AskOneQuestionAtATimeAndGiveTheFocusBack) {
    const auto first = Dialogs::AskAsync(SimpleYesNoDialog("Connection lost", "Browse this device instead?"));
    ASSERT_TRUE(Eventually([&] { return IsShown("Connection lost"); }));
    const auto second = Dialogs::AskAsync(SimpleYesNoDialog("Delete", "Really?"));
    const auto third = Dialogs::AskAsync(SimpleYesNoDialog("Again", "Really?"));
    EXPECT_EQ(Await(third), SimpleYesNoDialogOutcome::No) << "a question of the same kind waits already";
    TakePicture(*window, "dialog");
    EXPECT_FALSE(IsShown("Delete"));

    Click(*FindByText(window->contentItem(), "Yes"));
    EXPECT_EQ(Await(first), SimpleYesNoDialogOutcome::Yes);
    ASSERT_TRUE(Eventually([&] { return IsShown("Delete"); }));
    QTest::keyClick(window, Qt::Key_Escape);
    EXPECT_EQ(Await(second), SimpleYesNoDialogOutcome::No);
    EXPECT_TRUE(IsPageBack());
}

TEST_F(Popups, TellOfAFailureOnlyTheUserWhoseWorkItWas) {
    for (const bool isGone : {false, true}) {
        const Async::Completion<int> answer;
        const auto work = TryOrTellAsync("Error", answer.Awaited());
        if (isGone) TavuNet::UserSession::End();
        answer.Fail(std::make_exception_ptr(TavuNet::TavuException("Too late")));
        if (!isGone) {
            ASSERT_TRUE(Eventually([&] { return IsShown("Too late"); }));
            QTest::keyClick(window, Qt::Key_Escape);
        }
        EXPECT_FALSE(Await(work)) << "the next user does not read it";
    }
}

TEST_F(Popups, LeaveTheKeyboardToAQuestionAboveThem) {
    const auto form = Async::Make<Form>();
    const auto end = form->ShowAsync({});
    ASSERT_TRUE(Eventually([&] { return IsShown("Send"); }));
    const auto answer = Dialogs::AskAsync(SimpleYesNoDialog("Sent", "Once more?"));
    ASSERT_TRUE(Eventually([&] { return IsShown("Sent"); }));
    form->Close();
    Await(end);
    EXPECT_TRUE(IsPageFree());
    ASSERT_TRUE(Eventually([&] { return window->activeFocusItem() && window->activeFocusItem() != button; }));
    QTest::keyClick(window, Qt::Key_Return);
    EXPECT_EQ(Await(answer), SimpleYesNoDialogOutcome::No) << "the default answer";
    EXPECT_EQ(button->property("clicks"), 0);
    EXPECT_TRUE(IsPageBack());
}

TEST_F(Popups, TakeTheKeyboardFromAQuestionThatLedToThem) {
    const auto below = Async::Make<Form>(), above = Async::Make<Form>();
    const auto showAbove = [](std::shared_ptr<Form> form) -> Async::Task<> {
        co_await Dialogs::AskAsync(SimpleYesNoDialog("Sent", "Once more?"));
        co_await form->ShowAsync({});
    };
    const auto first = below->ShowAsync({});
    ASSERT_TRUE(Eventually([&] { return IsShown("Send") && window->activeFocusItem() != button; }));
    const auto second = showAbove(above);
    ASSERT_TRUE(Eventually([&] { return window->activeFocusItem()->property("text") == "No"; }));
    dialogs->Shown()->Answer(0);
    ASSERT_TRUE(Eventually([&] { return host->Top() == above.get(); }));
    QTest::qWait(100);  // the form below might take the focus, too
    QTest::keyClick(window, Qt::Key_Escape);
    EXPECT_FALSE(above->IsOpen());
    EXPECT_TRUE(below->IsOpen());
    below->Close();
    Await(first);
    Await(second);
}

TEST_F(Popups, HaveRoomForEveryAnswer) {
    enum class Answer { Always, Here, Never };
    const QStringList labels{"Always, wherever they are", "Only for servers in this network", "Never"};
    for (const int width : {900, 360}) {
        window->resize(width, 640);
        const auto answer = Dialogs::AskAsync(Question<Answer>{
            .name = "TestDialog",
            .title = "Allow insecure connections?",
            .content = "Others on the network may be able to see what you send.",
            .commands = {{labels[0], Answer::Always}, {labels[1], Answer::Here}, {labels[2], Answer::Never}},
            .defaultOutcome = Answer::Never});
        ASSERT_TRUE(Eventually([&] { return IsShown("Allow insecure connections?"); }));
        const auto place = [](const QQuickItem* item) { return item->mapRectToScene(item->boundingRect()); };
        const QQuickItem* card = Find("Never");
        while (!card->inherits("QQuickPopupItem")) card = card->parentItem();
        EXPECT_TRUE(Eventually([&] {
            return std::ranges::all_of(labels, [&](const QString& label) {
                return place(card).contains(place(Find(label))) && QRectF(0, 40, width, 600).contains(place(card));
            });
        })) << width;
        TakePicture(*window, QString("dialog-answers-%1").arg(width));
        Click(*Find("Never"));
        EXPECT_EQ(Await(answer), Answer::Never);
    }
}

TEST_F(Popups, ScrollOnlyWhatFindsNoRoom) {
    const std::function<int(const QQuickItem&)> countBars = [&](const QQuickItem& around) {
        int bars = around.isVisible() && QString(around.metaObject()->className()).startsWith("CardScrollBar");
        for (const QQuickItem* item : around.childItems()) bars += countBars(*item);
        return bars;
    };
    for (const int words : {2, 10, 20, 30, 40, 5'000}) {
        const auto message = ShowSimpleDialogAsync("Error", QString("Connection ").repeated(words));
        ASSERT_TRUE(Eventually([&] { return IsShown("OK"); }));
        EXPECT_TRUE(Eventually([&] { return countBars(*window->contentItem()) == (words == 5'000); })) << words;
        QTest::keyClick(window, Qt::Key_Escape);
        Await(message);
        ASSERT_TRUE(IsPageBack());
    }
}

TEST_F(Popups, TakeAQuestionBack) {
    std::stop_source reason;
    auto question = SimpleYesNoDialog("Connection lost", "Wait?");
    question.token = reason.get_token();
    const auto answer = Dialogs::AskAsync(question);
    ASSERT_TRUE(Eventually([&] { return IsShown("Connection lost"); }));
    reason.request_stop();
    EXPECT_EQ(Await(answer), SimpleYesNoDialogOutcome::No);
    EXPECT_TRUE(Eventually([&] { return !IsShown("Connection lost"); }));
}

TEST_F(Popups, CoverThePageUntilTheWorkIsDone) {
    const Async::Completion<std::any> work;
    const auto popup = Async::Make<GenericProgressPopup>("Moving your library", [&] { return work.Awaited(); });
    std::stop_source visit;
    const auto result = popup->ShowAsync(visit.get_token());
    ASSERT_TRUE(Eventually([&] { return IsShown("Moving your library"); }));
    QTest::keyClick(window, Qt::Key_Return);
    QTest::mouseClick(window, Qt::LeftButton, {}, button->mapToScene({10, 10}).toPoint());
    EXPECT_EQ(button->property("clicks"), 0) << "it is behind the popup";
    TakePicture(*window, "popup-progress");

    window->resize(360, 640);
    const QQuickItem* card = Find("Moving your library");
    while (!card->inherits("QQuickPopupItem")) card = card->parentItem();
    EXPECT_TRUE(Eventually([&] {
        return QRectF(16, 56, 328, 568).contains(card->mapRectToScene(card->boundingRect()));
    })) << "a short popup does not fill a narrow window";

    work.Set(7);
    EXPECT_EQ(std::any_cast<int>(Await(result)), 7);
    EXPECT_TRUE(IsPageBack());
}

TEST_F(Popups, CloseWithTheirPage) {
    const Async::Completion<std::any> work;
    const auto popup = Async::Make<GenericProgressPopup>("Slow", [&] { return work.Awaited(); });
    std::stop_source visit;
    const auto result = popup->ShowAsync(visit.get_token());
    ASSERT_TRUE(Eventually([&] { return host->Top() != nullptr; }));
    visit.request_stop();
    EXPECT_THROW(Await(result), Async::OperationCanceled);
    EXPECT_EQ(host->Top(), nullptr);
}

TEST_F(Popups, GoWithAPressOutsideWhenTheyHangAtAButton) {
    const auto device = std::unique_ptr<QPointingDevice>(QTest::createTouchDevice());
    const QPoint outside(20, 580);
    const auto click = [&](Qt::MouseButton with) { QTest::mouseClick(window, with, {}, outside); };
    const auto touch = [&] {
        QTest::touchEvent(window, device.get()).press(0, outside);
        QTest::touchEvent(window, device.get()).release(0, outside);
    };
    const struct {
        const char* what;
        bool isAtButton, isBusy;
        std::function<void()> press;
        bool closes;
    } cases[] = {
        {"at a button", true, false, [&] { click(Qt::LeftButton); }, true},
        {"with a finger", true, false, touch, true},
        {"while it may not", true, true, [&] { click(Qt::LeftButton); }, false},
        {"a form in the middle", false, false, [&] { click(Qt::LeftButton); }, false},
        {"the way back", false, false, [&] { click(Qt::BackButton); }, true},
        {"the way back over a text box", false, false,
         [&] { QTest::mouseClick(window, Qt::BackButton, {}, Find("Send")->mapToScene({10, -80}).toPoint()); }, true},
        {"no way back", false, true, [&] { click(Qt::BackButton); }, false},
    };
    for (const auto& [what, isAtButton, isBusy, press, closes] : cases) {
        const auto popup = Async::Make<Form>();
        popup->isBusy = isBusy;
        if (isAtButton) popup->buttonOriginPoint = {400, 100};
        const auto end = popup->ShowAsync({});
        ASSERT_TRUE(Eventually([&] { return IsShown("Send"); }));
        press();
        EXPECT_EQ(popup->IsOpen(), !closes) << what;
        popup->Close();
        EXPECT_TRUE(Eventually([&] { return end.IsDone(); }));
        EXPECT_TRUE(IsPageBack() && IsPageFree()) << what;
    }
    EXPECT_EQ(button->property("clicks"), 0);
}

TEST_F(Popups, StayWhenTheClickThatOpenedThemWasADoubleOne) {
    engine.singletonInstance<InputMode*>(qmlTypeId("Tavu.App", 1, 0, "InputMode"));
    const auto finger = std::unique_ptr<QPointingDevice>(QTest::createTouchDevice());
    const auto click = [&](QPoint place) { ClickAt(place); };
    const auto tap = [&](QPoint place) {
        QTest::touchEvent(window, finger.get()).press(0, place);
        QTest::touchEvent(window, finger.get()).release(0, place);
    };
    auto* const hints = QGuiApplication::styleHints();
    const auto reset = qScopeGuard([hints] { hints->setMouseDoubleClickInterval(-1); });
    const QPoint outside = button->mapToScene({10, 10}).toPoint();
    for (const std::function<void(QPoint)>& press : {std::function<void(QPoint)>(click), {tap}}) {
        hints->setMouseDoubleClickInterval(60'000);  // the time between touches is real, and the machine may be busy
        const int clicks = button->property("clicks").toInt();
        press(outside);
        EXPECT_EQ(button->property("clicks"), clicks + 1);
        const auto popup = Async::Make<Form>();
        popup->buttonOriginPoint = {400, 100};
        const auto end = popup->ShowAsync({});
        ASSERT_TRUE(Eventually([&] { return IsShown("Send"); }));
        time += 100;
        press(outside);
        EXPECT_TRUE(popup->IsOpen());

        hints->setMouseDoubleClickInterval(0);
        press(outside);
        EXPECT_FALSE(popup->IsOpen()) << "a single press outside closes it";
        EXPECT_TRUE(IsPageFree());
        EXPECT_EQ(button->property("clicks"), clicks + 1);
    }
}

TEST_F(Popups, StayWhenTheKeyThatOpenedThemWasPressedTwice) {
    engine.singletonInstance<InputMode*>(qmlTypeId("Tavu.App", 1, 0, "InputMode"));
    auto* const hints = QGuiApplication::styleHints();
    const auto reset = qScopeGuard([hints] { hints->setMouseDoubleClickInterval(-1); });
    const auto press = [&](Qt::Key key, bool isSecond) {
        hints->setMouseDoubleClickInterval(isSecond ? 60'000 : 0);  // the time between key presses is real
        QTest::keyClick(window, key);
    };
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Space}) {
        const int clicks = button->property("clicks").toInt();
        press(key, false);
        EXPECT_EQ(button->property("clicks"), clicks + 1);
        const auto answer = Dialogs::AskAsync(SimpleYesNoDialog("Sent", "Once more?"));
        ASSERT_TRUE(Eventually([&] { return IsShown("Sent") && window->activeFocusItem() != button; }));
        press(key, true);
        EXPECT_FALSE(answer.IsDone()) << "nobody has read it yet";
        press(key, false);
        EXPECT_EQ(Await(answer), SimpleYesNoDialogOutcome::No);
        EXPECT_TRUE(IsPageBack() && IsPageFree());
    }
}

TEST_F(Popups, TakeBothPressesOfADoubleClickAlong) {
    engine.singletonInstance<InputMode*>(qmlTypeId("Tavu.App", 1, 0, "InputMode"));
    const struct {
        const char* what;
        const char* target;
        bool isAtButton;
    } cases[] = {{"a choice", "Send", false}, {"a press outside", "Page", true}};
    for (const auto& [what, target, isAtButton] : cases) {
        button->setProperty("clicks", 0);
        const auto popup = Async::Make<Form>();
        if (isAtButton) popup->buttonOriginPoint = {800, 100};
        const auto end = popup->ShowAsync({});
        ASSERT_TRUE(Eventually([&] { return Card() && Card()->parentItem()->parentItem()->opacity() == 1; }));
        const QPoint place = Find(target)->mapToScene({10, 10}).toPoint();
        button->setPosition(button->parentItem()->mapFromScene(place - QPointF(10, 10)));
        ClickAt(place);
        EXPECT_TRUE(Eventually([&] { return end.IsDone(); })) << what;
        EXPECT_EQ(button->property("clicks"), 0) << what;
        time += 100;
        ClickAt(place);
        EXPECT_EQ(button->property("clicks"), 0) << what;
        time += 1000;
        ClickAt(place);
        EXPECT_EQ(button->property("clicks"), 1) << "a later press counts, after " << what;
        time += 1000;
    }

    const auto popup = Async::Make<Form>();
    const auto end = popup->ShowAsync({});
    ASSERT_TRUE(Eventually([&] { return IsShown("Field 0"); }));
    QQuickItem* field = Find("Field 0")->parentItem();
    field->setProperty("text", "Harbour");
    for (int click = 0; click < 2; ++click, time += 100) ClickAt(field->mapToScene({30, 15}).toPoint());
    EXPECT_EQ(field->property("selectedText"), "Harbour") << "the second click reaches the form, which is still open";
}

TEST_F(Popups, AreNotNeededForADoubleClickToCountOnce) {
    engine.singletonInstance<InputMode*>(qmlTypeId("Tavu.App", 1, 0, "InputMode"));
    auto* next = window->findChild<QQuickItem*>("title");
    const QPoint place = button->mapToScene({10, 10}).toPoint();
    ClickAt(place);
    EXPECT_EQ(button->property("clicks"), 1);
    button->setVisible(false);
    next->setPosition(next->parentItem()->mapFromScene(place - QPointF(10, 10)));
    time += 100;
    ClickAt(place);
    EXPECT_EQ(next->property("clicks"), 0)
        << "the second click of a double click does not count for a button that has just appeared";
    time += 1000;
    ClickAt(place);
    EXPECT_EQ(next->property("clicks"), 1) << "a later click counts";
}

TEST_F(Popups, LeaveTheWindowUsable) {
    const auto popup = Async::Make<Form>();
    const auto end = popup->ShowAsync({});
    ASSERT_TRUE(Eventually([&] { return IsShown("Send"); }));
    const QQuickItem* field = window->activeFocusItem();
    Click(*window->findChild<QQuickItem*>("title"));
    EXPECT_EQ(window->findChild<QQuickItem*>("title")->property("clicks"), 1);
    EXPECT_TRUE(Eventually([&] { return window->activeFocusItem() == field; })) << "the text box has the focus again";
    QTest::keyClick(window, Qt::Key_F11);
    EXPECT_EQ(window->property("shortcuts"), 1);
    for (int i = 0; i < 12; ++i) {
        QTest::keyClick(window, Qt::Key_Tab);
        EXPECT_TRUE(Card()->isAncestorOf(window->activeFocusItem()));
    }
    popup->Close();
    EXPECT_TRUE(IsPageBack());
}

TEST_F(Popups, ShowPeopleWithARemoteControlWhereTheyAre) {
    const auto* mode = engine.singletonInstance<InputMode*>(qmlTypeId("Tavu.App", 1, 0, "InputMode"));
    for (const bool hasRemoteControl : {false, true}) {
        preferences->RemoteControlFriendlyInterface.Set(hasRemoteControl);
        Click(*button);
        const auto popup = Async::Make<Form>();
        const auto end = popup->ShowAsync({});
        ASSERT_TRUE(Eventually([&] { return IsShown("Send"); }));
        EXPECT_EQ(mode->KeyboardInUse(), hasRemoteControl);
        QTest::mouseClick(window, Qt::LeftButton, {}, Card()->mapToScene({5, 5}).toPoint());
        EXPECT_FALSE(mode->KeyboardInUse());
        popup->Close();
        EXPECT_TRUE(IsPageFree());
        EXPECT_EQ(mode->KeyboardInUse(), hasRemoteControl) << "back on the page";
    }
}

TEST_F(Popups, StandAtTheirButtonAndInsideTheWindow) {
    using enum ModalDialogBase::VerticalPosition;
    using enum ModalDialogBase::HorizontalPosition;
    const struct {
        const char* what;
        QSize window;
        QPointF origin;
        ModalDialogBase::VerticalPosition vertical;
        ModalDialogBase::HorizontalPosition horizontal;
        bool isMirrored;
        QRectF place;
    } cases[] = {
        {"below the middle", {900, 800}, {400, 100}, BelowButton, CenterOfButton, false, {250, 100, 300, 600}},
        {"at a button as wide as its text",
         {900, 700},
         {400.3, 100.6},
         BelowButton,
         CenterOfButton,
         false,
         {250, 101, 300, 591}},
        {"above it", {900, 800}, {400, 700}, AboveButton, CenterOfButton, false, {250, 100, 300, 600}},
        {"at a command",
         {900, 800},
         PageBase::GetDialogLocation({700, 46, 44, 44}),
         BelowButton,
         LeftOfButton,
         false,
         {447, 96, 300, 600}},
        {"mirrored", {900, 800}, {200, 100}, BelowButton, LeftOfButton, true, {200, 100, 300, 600}},
        {"beside the menu", {900, 800}, {350, 100}, BelowButton, LeftOfButton, false, {350, 100, 300, 600}},
        {"beside the menu, mirrored", {900, 800}, {550, 100}, BelowButton, LeftOfButton, true, {250, 100, 300, 600}},
        {"at the edge", {900, 800}, {890, 790}, BelowButton, CenterOfButton, false, {592, 192, 300, 600}},
        {"in a low window", {900, 480}, {400, 100}, BelowButton, CenterOfButton, false, {250, 48, 300, 424}},
        {"over its button", {900, 424}, {400, 250}, AboveButton, CenterOfButton, false, {250, 48, 300, 312}},
        {"in a narrow window", {360, 640}, {400, 100}, BelowButton, CenterOfButton, false, {0, 40, 360, 600}},
    };
    window->findChild<QQuickItem*>("popups")->setProperty("menuWidth", 76);
    for (const auto& [what, size, origin, vertical, horizontal, isMirrored, place] : cases) {
        window->resize(size);
        window->setProperty("isMirrored", isMirrored);
        const auto popup = Async::Make<Form>();
        popup->buttonOriginPoint = origin;
        popup->verticalPosition = vertical;
        popup->horizontalPosition = horizontal;
        const auto end = popup->ShowAsync({});
        ASSERT_TRUE(Eventually([&] { return Card(); }));
        const auto* form = Card();
        QRectF is;
        EXPECT_TRUE(Eventually([&] { return (is = form->mapRectToScene(form->boundingRect())) == place; }))
            << what << ": " << QTest::toString(is);
        TakePicture(*window, QString("popup-") + QString(what).replace(' ', '-'));

        QTest::keyClick(window, Qt::Key_Backtab);
        QTest::keyClick(window, Qt::Key_Backtab);
        const auto* last = window->activeFocusItem();
        EXPECT_TRUE(Eventually([&] { return place.contains(last->mapRectToScene(last->boundingRect())); }))
            << what << ": the focused item is scrolled into view";
        popup->Close();
        EXPECT_TRUE(IsPageFree());
    }
}

TEST_F(Popups, LeaveAButtonThatHasAnotherPlaceInAWideWindow) {
    window->resize(360, 640);
    const auto popup = Async::Make<Form>();
    popup->buttonOriginPoint = {40, 600};
    const auto end = popup->ShowAsync({});
    ASSERT_TRUE(Eventually([&] { return Card() && Card()->width() == 360; })) << "in a narrow window, it is a page";
    window->resize(900, 800);
    const auto* form = Card();
    const QRectF middle(300, 120, 300, 600);
    QRectF is;
    EXPECT_TRUE(Eventually([&] { return (is = form->mapRectToScene(form->boundingRect())) == middle; }))
        << QTest::toString(is);
    popup->Close();
    EXPECT_TRUE(IsPageFree());
}

TEST_F(Popups, StayAboveAKeyboardOnTheScreen) {
    const auto popup = Async::Make<Form>();
    const auto end = popup->ShowAsync({});
    ASSERT_TRUE(Eventually([&] { return Card(); }));
    Find("Field 7")->parentItem()->forceActiveFocus();
    window->findChild<QQuickItem*>("popups")->setProperty("covered", 300);
    EXPECT_TRUE(Eventually([&] {
        const auto bottom = [](QQuickItem* item) { return item->mapToScene({0, item->height()}).y(); };
        return bottom(Card()) <= 300 &&
               bottom(window->activeFocusItem()) <= bottom(Find("Send")) - Find("Send")->height();
    }));
    TakePicture(*window, "popup-above-keyboard");
    popup->Close();
}

TEST(ToastTest, LastsUntilItCanBeRead) {
    Async::ManualClock clock;
    const auto dialogs = Async::Make<Dialogs>();
    const auto toast = Async::Make<Toast>(clock);
    const auto texts = [&] {
        QStringList texts;
        for (int row = 0; row < toast->Messages()->Count(); ++row)
            texts << toast->Messages()->ObjectAt(row)->property("message").toString();
        return texts.join(", ");
    };
    Toast::Show({.type = MessageType::Error, .content = "Disk full"});
    for (int i = 1; i <= 5; ++i) Toast::Show({.content = QString::number(i)});
    Async::Home::Settle();
    EXPECT_EQ(texts(), "Disk full, 3, 4, 5");
    clock.Advance(9s);
    const auto question = Dialogs::AskAsync(SimpleYesNoDialog("Disconnect from Den", "Play the video here?"));
    Async::Home::Settle();
    clock.Advance(1min);
    Async::Home::Settle();
    dialogs->Shown()->Answer(0);
    Await(question);
    Async::Home::Settle();
    clock.Advance(9s);
    Async::Home::Settle();
    EXPECT_EQ(texts(), "Disk full, 3, 4, 5") << "a question has hidden them";
    clock.Advance(1s);
    EXPECT_TRUE(Eventually([&] { return texts().isEmpty(); }));
}

TEST(ToastTest, IsInTheWindowOrOutside) {
    PrivateBus bus;
    Async::ManualClock clock;
    auto toast = Async::Make<Toast>(clock);
    std::optional<bool> isActivated;
    const Toast::News news{
        .title = "Tavu", .content = "Controlling Den", .onActivated = [&](bool is) { isActivated = is; }};

    Toast::Show(news);
    ASSERT_TRUE(Eventually([&] { return toast->Messages()->Count() == 1; }));
    EXPECT_TRUE(isActivated);
    for (int i = 0; i < 20; ++i) Toast::Show(news);  // as if somebody in the network sent one after the other
    Async::Home::Settle();
    EXPECT_EQ(toast->Messages()->Count(), ModelessMessageDataSource::MostToasts);
    clock.Advance(ModelessMessageDuration::Medium);
    EXPECT_EQ(toast->Messages()->Count(), 0);

    toast->SetIsAppInForeground(false);
    isActivated.reset();
    Desktop desktop(bus.Address());
    int clicks = 0;
    QObject::connect(toast.get(), &Toast::clicked, [&] { ++clicks; });
    Toast::Show(news);
    EXPECT_TRUE(Eventually([&] { return isActivated.has_value(); }));
    EXPECT_TRUE(*isActivated) << "the user clicked it";
    EXPECT_EQ(desktop.shown, "Controlling Den");

    desktop.Click(6);  // the notification of another program
    isActivated.reset();
    Toast::Show(news);
    EXPECT_TRUE(Eventually([&] { return isActivated.has_value(); }));
    isActivated.reset();
    desktop.number = 6;
    desktop.isClicking = false;
    Toast::Show(news);
    EXPECT_TRUE(Eventually([&] { return isActivated.has_value(); }));
    EXPECT_FALSE(*isActivated) << "the notification service was restarted, and counts from the beginning";
    EXPECT_EQ(clicks, 2);
    for (int i = 0; i < 20; ++i) Toast::Show(news);
    EXPECT_TRUE(Eventually([&] { return desktop.withdrawn == 23 - Platform::Notifications::MostShown; }));
    EXPECT_EQ(toast->Messages()->Count(), 0);

    desktop.isAway = true;
    for (const uint number : {7, 8}) {  // the number of the first notification is known when the second is shown
        desktop.number = number;
        desktop.shown.clear();
        Toast::Show(news);
        ASSERT_TRUE(Eventually([&] { return !desktop.shown.isEmpty(); }));
    }
    const int withdrawn = desktop.withdrawn;
    toast.reset();
    EXPECT_TRUE(Eventually([&] { return desktop.withdrawn > withdrawn; })) << "a click on it would do nothing any more";
}
