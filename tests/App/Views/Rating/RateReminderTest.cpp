#include <App/Popups/Dialogs.h>
#include <App/Views/Rating/RateReminder.h>
#include <App/WindowTest.h>
#include <Foundation/Texts/HelpPages.h>
#include <StandIn/MediaServer.h>

#include <QDesktopServices>

using namespace Tavu;

/// Takes the place of the web browser.
class Browser : public QObject {
    Q_OBJECT
public:
    Browser() { QDesktopServices::setUrlHandler("https", this, "Open"); }
    ~Browser() override { QDesktopServices::unsetUrlHandler("https"); }
    Q_INVOKABLE void Open(const QUrl& address) { opened << address; }

    QList<QUrl> opened;
};

class RateReminderTest : public WindowTest {
protected:
    void SetUp() override {
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
        ASSERT_TRUE(Shows("Continue watching"));
        helpPages.store = QUrl("https://store.example/tavu");
    }
    void Use(int launches, double days, int playbacks) {
        auto& preferences = *program->process.preferences;
        preferences.RateReminderLaunchCount.Set(launches);
        preferences.RateReminderLaunchDate.Set(QDateTime::currentDateTimeUtc().addSecs(-qint64(days * 86400)));
        preferences.RateReminderSuccessfulPlaybackCount.Set(playbacks);
    }
    bool IsAsked() {
        RateReminderHelper::ShowReminder();
        Async::Home::Settle();
        return Dialogs::Current()->Shown();
    }

    StandIn::MediaServer server;
    Browser browser;
};

TEST_F(RateReminderTest, ComesToThoseWhoHaveUsedTavuForAWhile) {
    const struct {
        int launches;
        double days;
        int playbacks;
    } tooEarly[] = {{6, 3.5, 4}, {7, 2.9, 4}, {7, 3.5, 3}};
    for (const auto& [launches, days, playbacks] : tooEarly) {
        Use(launches, days, playbacks);
        EXPECT_FALSE(IsAsked()) << launches << ' ' << days << ' ' << playbacks;
    }
    Use(7, 3.5, 4);
    ASSERT_TRUE(IsAsked());
    TakeFinishedPicture("rate-reminder");
    Press("Later");
    auto& preferences = *program->process.preferences;
    EXPECT_TRUE(Eventually([&] { return preferences.RateReminderLaunchCount() == 0; }));
    EXPECT_FALSE(IsAsked());

    RateReminderHelper::CountLaunch("action=recommendation");
    EXPECT_EQ(preferences.RateReminderLaunchCount(), 0);
    RateReminderHelper::CountLaunch({});
    EXPECT_EQ(preferences.RateReminderLaunchCount(), 1);
    preferences.RateReminderLaunchDate.Reset();
    RateReminderHelper::CountLaunch({});
    EXPECT_LT(preferences.RateReminderLaunchDate().daysTo(QDateTime::currentDateTimeUtc()), 2)
        << "the waiting period begins now";
}

TEST_F(RateReminderTest, EndsWithAnAnswer) {
    Use(7, 3.5, 4);
    helpPages.store.clear();
    EXPECT_FALSE(IsAsked()) << "the installation names no page for ratings";
    helpPages.store = QUrl("https://store.example/tavu");
    for (const char* answer : {"Rate", "Never"}) {
        program->process.preferences->RateReminder.Set(RateReminder::Later);
        ASSERT_TRUE(IsAsked()) << answer;
        Press(answer);
        EXPECT_TRUE(Eventually([&] { return program->process.preferences->RateReminder() != RateReminder::Later; }));
        EXPECT_FALSE(IsAsked()) << answer;
    }
    EXPECT_EQ(browser.opened, QList{helpPages.store});
}

#include "RateReminderTest.moc"
