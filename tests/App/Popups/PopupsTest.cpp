#include <App/Pictures/ShadowProvider.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/GenericProgressPopup.h>
#include <App/Popups/Toast.h>
#include <Async/Scope.h>
#include <Support/Await.h>
#include <Support/Pictures.h>
#include <Support/PrivateBus.h>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <QQmlApplicationEngine>

using namespace Tavu;

namespace {

/// A page with one button, and everything that can lie over it.
constexpr const char* scene = R"(
    import QtQuick
    import QtQuick.Controls.Basic
    import Tavu.App
    ApplicationWindow {
        id: window
        required property PopupHost host
        required property Dialogs dialogs
        width: 900; height: 600; visible: true; color: Theme.ink; font: Theme.body
        ActionButton { objectName: "page"; x: 40; y: 40; text: "Page"; focus: true; property int clicks; onClicked: ++clicks }
        PopupLayer { anchors.fill: parent; host: window.host }
        DialogLayer { anchors.fill: parent; dialogs: window.dialogs }
    })";

/// Shows notifications, and its user clicks each at once.
class Desktop : public QDBusVirtualObject {
public:
    explicit Desktop(const QString& bus) : bus_(QDBusConnection::connectToBus(bus, "desktop")) {
        bus_.registerVirtualObject(path, this);
        bus_.registerService(name);
    }
    ~Desktop() override { QDBusConnection::disconnectFromBus("desktop"); }

    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override {
        shown = message.arguments().value(4).toString();
        bus.send(message.createReply(5u));
        bus.send(QDBusMessage::createSignal(path, name, "ActionInvoked") << 5u << "default");
        return true;
    }

    QString shown;

private:
    static inline const QString path = "/org/freedesktop/Notifications";
    static inline const QString name = "org.freedesktop.Notifications";
    QDBusConnection bus_;
};

}  // namespace

class Popups : public testing::Test {
protected:
    void SetUp() override {
        engine.addImportPath(":/qt/qml");
        engine.addImageProvider("shadow", new ShadowProvider);
        engine.setInitialProperties(
            {{"host", QVariant::fromValue(host.get())}, {"dialogs", QVariant::fromValue(dialogs.get())}});
        engine.loadData(scene);
        ASSERT_FALSE(engine.rootObjects().isEmpty());
        window = qobject_cast<QQuickWindow*>(engine.rootObjects().first());
        ASSERT_TRUE(QTest::qWaitForWindowExposed(window));
        button = window->findChild<QQuickItem*>("page");
        button->forceActiveFocus();
    }

    bool IsShown(const QString& text) { return FindByText(window->contentItem(), text) != nullptr; }
    bool IsPageBack() {
        return Eventually([&] { return window->activeFocusItem() == button; });
    }

    const std::shared_ptr<PopupHost> host = Async::Make<PopupHost>();
    const std::shared_ptr<Dialogs> dialogs = Async::Make<Dialogs>();
    QQmlApplicationEngine engine;
    QQuickWindow* window = nullptr;
    QQuickItem* button = nullptr;
};

TEST_F(Popups, AskOneQuestionAtATimeAndGiveTheFocusBack) {
    const auto first = Dialogs::AskAsync(SimpleYesNoDialog("Connection lost", "Browse this device instead?"));
    ASSERT_TRUE(Eventually([&] { return IsShown("Connection lost"); }));
    const auto second = Dialogs::AskAsync(SimpleYesNoDialog("Delete", "Really?"));
    const auto third = Dialogs::AskAsync(SimpleYesNoDialog("Again", "Really?"));
    EXPECT_EQ(Await(third), SimpleYesNoDialogOutcome::No) << "one of its kind waits already";
    TakePicture(*window, "dialog");
    EXPECT_FALSE(IsShown("Delete"));

    Click(*FindByText(window->contentItem(), "Yes"));
    EXPECT_EQ(Await(first), SimpleYesNoDialogOutcome::Yes);
    ASSERT_TRUE(Eventually([&] { return IsShown("Delete"); }));
    QTest::keyClick(window, Qt::Key_Escape);
    EXPECT_EQ(Await(second), SimpleYesNoDialogOutcome::No);
    EXPECT_TRUE(IsPageBack());
}

TEST_F(Popups, TakeAQuestionBack) {
    std::stop_source reason;
    auto question = SimpleYesNoDialog("Connection lost", "Wait?");
    question.meaning = reason.get_token();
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

TEST(ToastTest, IsInTheWindowOrOutside) {
    PrivateBus bus;
    Async::TurnedClock clock;
    const auto toast = Async::Make<Toast>(clock);
    std::optional<bool> isActivated;
    const Toast::News news{
        .title = "Tavu", .content = "Controlling Den", .onActivated = [&](bool is) { isActivated = is; }};

    Toast::Show(news);
    ASSERT_TRUE(Eventually([&] { return toast->Messages()->Count() == 1; }));
    EXPECT_TRUE(isActivated);
    clock.Turn(ModelessMessageDuration::Medium);
    EXPECT_EQ(toast->Messages()->Count(), 0);

    toast->SetIsAppInForeground(false);
    isActivated.reset();
    Desktop desktop(bus.Address());
    Toast::Show(news);
    EXPECT_TRUE(Eventually([&] { return isActivated.has_value(); }));
    EXPECT_TRUE(isActivated) << "the user clicked it";
    EXPECT_EQ(desktop.shown, "Controlling Den");
    EXPECT_EQ(toast->Messages()->Count(), 0);
}
