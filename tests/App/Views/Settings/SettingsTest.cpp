#include <App/Views/Settings/PreferencesPageDataSource.h>
#include <App/Views/Settings/SettingsSections.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Tracing/PapertrailManager.h>

#include <App/WindowTest.h>
#include <Platform/Storage/Folders.h>
#include <StandIn/AccountService.h>
#include <Support/ReadOnly.h>

#include <QScopeGuard>

#include <sys/resource.h>
#include <csignal>

using namespace Tavu;
using enum PreferencesPageSection;

/// The window with its settings open.
class Settings : public WindowTest {
protected:
    void SetUp() override {
        UseAccountService(account);
        Start();
        LaunchShell();
    }

    static PreferencesPageDataSource* Panel() { return PreferencesPageDataSource::Shown(); }
    void Open(PreferencesPageSection section) {
        Interface().ShowPreferences(section);
        ASSERT_TRUE(Eventually([&] { return Panel() && Panel()->Selected()->Section() == section; }));
        ASSERT_TRUE(HasCome());
    }
    /// Whether the panel has slid in completely.
    bool HasCome() {
        return Eventually([&] {
            const auto items = FindItems<QQuickItem>(*Window().contentItem());
            return std::ranges::any_of(items, [&](const QQuickItem* item) {
                const QRectF place = item->mapRectToScene(item->boundingRect());
                return item->property("text") == "Close" && place.top() > 40 && place.right() < Window().width();
            });
        });
    }
    /// The control of the line with this title; null while it is not there.
    QQuickItem* Control(const QString& title) {
        const auto items = FindItems<QQuickItem>(*Window().contentItem());
        const auto found = std::ranges::find_if(items, [&](const QQuickItem* item) {
            const auto* line = item->property("line").value<SettingLine*>();
            return line && line->Title() == title;
        });
        if (found == items.end()) return nullptr;
        for (auto* item : FindItems<QQuickItem>(**found))
            if (item->activeFocusOnTab() || !item->isEnabled()) return item;
        return nullptr;
    }
    static std::map<QString, QVariant> Values() {
        std::map<QString, QVariant> values;
        for (const auto& section : MakeSettingsSections())
            for (const auto& line : section->Lines())
                if (const auto* value = qobject_cast<SettingValue*>(line.get()))
                    values[value->Title()] = value->Value();
        return values;
    }
    void Restrict(bool isRestricted) {
        Manager().SetMyTavuAccount(
            {.userName = "jane", .accessToken = "jane-1", .id = 1001, .isRestricted = isRestricted},
            TavuNet::AccountChange::Updated);
    }

    StandIn::AccountService account;
};

TEST_F(Settings, KeepWhatPeopleChoose) {
    const auto fresh = Values();
    EXPECT_GE(fresh.size(), 29u);
    for (const auto& section : MakeSettingsSections())
        for (const auto& line : section->Lines()) {
            auto* setting = qobject_cast<SettingValue*>(line.get());
            if (!setting || !setting->IsEnabled()) continue;
            const QVariant before = setting->Value();
            if (before.typeId() == QMetaType::Bool) setting->SetValue(!before.toBool());
            else if (before.typeId() == QMetaType::QString) setting->SetValue("Den");
            else setting->SetValue(before.toInt() == 0 ? 1 : before.toInt() - 1);
            EXPECT_NE(setting->Value(), before) << setting->Title().toStdString();
            if (!setting->Choices().isEmpty()) {
                const QVariant chosen = setting->Value();
                setting->SetValue(-1);
                EXPECT_EQ(setting->Value(), chosen) << "-1 is no choice, and changes nothing";
            }
        }
    const auto chosen = Values();
    Start();
    EXPECT_EQ(Values(), chosen);
    EXPECT_EQ(program->process.preferences->DeviceName(), "Den");
    EXPECT_EQ(program->process.preferences->VideoQuality(), VideoQualitySetting::Q30Mbps4k) << "the second choice";
    EXPECT_FALSE(program->process.networkLogging->Value());
}

TEST_F(Settings, SayOnceThatAFullDiskDoesNotTakeThem) {
    Open(General);
    ASSERT_TRUE(Eventually([&] { return Control("Keep the display on"); }));
    const auto messages = [] { return Toast::Current()->Messages()->rowCount(); };
    Click(*Control("Keep the display on"));
    Await(program->process.preferences->SavedAsync());
    EXPECT_EQ(messages(), 0);

    std::signal(SIGXFSZ, SIG_IGN);
    const auto limitFiles = [](rlim_t size) {
        const rlimit limit{size, RLIM_INFINITY};
        ASSERT_EQ(::setrlimit(RLIMIT_FSIZE, &limit), 0);
    };
    {
        limitFiles(1);
        const auto room = qScopeGuard([&] { limitFiles(RLIM_INFINITY); });
        Click(*Control("Allow remote control"));
        EXPECT_TRUE(Eventually([&] { return messages() == 1; }));
        Click(*Control("Share media on the local network"));
        EXPECT_THROW(Await(program->process.preferences->SavedAsync()), std::runtime_error);
    }
    TakeFinishedPicture("settings-full-disk");
    EXPECT_EQ(messages(), 1);
}

TEST_F(Settings, NameTheFolderThatNobodyMayWriteTo) {
    const QString folder = Platform::ConfigFolder();
    {
        const ReadOnly home(folder);
        Await(PreferencesPageDataSource::TellUnsavedAsync());
    }
    EXPECT_TRUE(Shows("Your changes couldn’t be saved because Tavu can’t write to “" + folder +
                      "”. They will be lost when you close Tavu."));
}

TEST_F(Settings, AreThereAtOnceAndWriteNothing) {
    QStringList written;
    const QObject context;
    QObject::connect(&program->process.events, &EventManager::preferenceChanged, &context, [&](const QString& name) {
        if (Preferences::IsUserPreference(name)) written << name;
    });
    Press("Settings");
    ASSERT_TRUE(Shows("This device"));
    ASSERT_TRUE(HasCome());
    for (const int width : {1440, 360}) {
        Window().resize(width, 900);
        ASSERT_TRUE(HasCome());
        for (int i = 0; i < int(MakeSettingsSections().size()); ++i) {
            Panel()->Select(i);
            const auto section = Panel()->Selected();
            ASSERT_TRUE(Shows(section->Section() == Help           ? "Third-party software"
                              : section->Section() == MyTavu       ? "Create an account"
                              : section->Section() == CameraUpload ? "Sign in"
                                                                   : section->Lines()[0]->Title()));
            TakePicture(Window(), QString("settings-%1-%2").arg(section->GetHeader().toLower()).arg(width));
        }
    }
    Panel()->Select(General);
    EXPECT_EQ(written, QStringList());
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Eventually([&] { return !Panel(); }));
}

TEST_F(Settings, AreGreyForWhoMayNotChangeThem) {
    Restrict(false);
    Open(General);
    ASSERT_TRUE(Eventually([&] { return Control("Allow remote control"); }));
    const auto canUse = [&](const char* title) { return Control(title)->isEnabled(); };
    const char* const protectedOnes[] = {"Name", "Allow remote control", "Allow insecure connections"};
    for (const bool isRestricted : {true, false}) {
        Restrict(isRestricted);
        for (const char* title : protectedOnes) EXPECT_EQ(canUse(title), !isRestricted) << title;
        EXPECT_TRUE(canUse("Keep the display on"));
        EXPECT_EQ(Control("Search channels") != nullptr, !isRestricted) << "a child sees no channels";
    }
    Restrict(true);
    Panel()->Select(MyTavu);
    ASSERT_TRUE(Shows("Username: jane"));
    EXPECT_FALSE(Find("Sign out"));
}

TEST_F(Settings, TakeTheNameWhenTheKeyboardLeavesIt) {
    const QString before = program->process.preferences->DeviceName();
    Open(General);
    ASSERT_TRUE(Eventually([&] { return Control("Name"); }));
    ASSERT_EQ(Window().activeFocusItem(), Find("General"));
    QTest::keyClick(&Window(), Qt::Key_Right);
    ASSERT_EQ(Window().activeFocusItem(), Control("Name"));
    Type("Den");
    program->process.preferences->ShowLocalMedia.Set(false);
    Restrict(false);  // as when the account service answers meanwhile
    EXPECT_EQ(Control("Name")->property("text"), "Den");
    EXPECT_EQ(program->process.preferences->DeviceName(), before);
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_EQ(program->process.preferences->DeviceName(), "Den");
    EXPECT_EQ(Window().activeFocusItem(), Control("Allow remote control"));

    QTest::keyClick(&Window(), Qt::Key_Up);
    QTest::keyClick(&Window(), Qt::Key_Delete);
    QTest::keyClick(&Window(), Qt::Key_Down);
    EXPECT_EQ(program->process.preferences->DeviceName(), "Den") << "a device needs a name";
    EXPECT_EQ(Control("Name")->property("text"), "Den");
    QTest::keyClick(&Window(), Qt::Key_Space);
    EXPECT_TRUE(program->process.preferences->ListenForRemoteControlCommands());
    QTest::keyClick(&Window(), Qt::Key_Down);
    QTest::keyClick(&Window(), Qt::Key_Down);
    QTest::keyClick(&Window(), Qt::Key_Down);
    EXPECT_EQ(Window().activeFocusItem(), Control("Allow insecure connections")) << "line by line";

    Control("Name")->forceActiveFocus(Qt::TabFocusReason);
    Type("Att");
    QTest::keyClick(&Window(), Qt::Key_Escape);
    ASSERT_TRUE(Control("Name")) << "the first Escape brings back the name, the next one closes the settings";
    EXPECT_EQ(Control("Name")->property("text"), "Den");
    Control("Allow remote control")->forceActiveFocus(Qt::TabFocusReason);
    EXPECT_EQ(program->process.preferences->DeviceName(), "Den");

    Control("Name")->forceActiveFocus(Qt::TabFocusReason);
    Type("Attic");
    Window().hide();
    EXPECT_EQ(program->process.preferences->DeviceName(), "Attic");
}

TEST_F(Settings, LeaveHomeAndEndToTheirRanges) {
    auto& limit = program->process.preferences->SyncStorageLimit;
    Open(Sync);
    const auto range = [&]() -> QQuickItem* {
        const auto items = FindItems<QQuickItem>(*Window().contentItem());
        const auto found = std::ranges::find_if(items, [](const auto* item) { return item->inherits("QQuickSlider"); });
        return found == items.end() ? nullptr : *found;
    };
    ASSERT_TRUE(Eventually([&] { return range() && range()->property("from").toInt() > 0; }));
    range()->forceActiveFocus(Qt::TabFocusReason);
    for (const auto& [key, end] : {std::pair(Qt::Key_Home, "from"), std::pair(Qt::Key_End, "to")}) {
        QTest::keyClick(&Window(), key);
        ASSERT_TRUE(range());
        EXPECT_EQ(limit() >> 20, range()->property(end).toULongLong());
        EXPECT_EQ(range()->property("value"), range()->property(end));
    }
    QTest::keyClick(&Window(), Qt::Key_HomePage);
    EXPECT_TRUE(Eventually([&] { return !Panel(); }));
}

TEST_F(Settings, GoOnWithTheKeyboardWherePeopleLook) {
    Window().resize(1100, 480);
    Open(Media);
    const auto* list = Window().activeFocusItem();
    QTest::keyClick(&Window(), Qt::Key_Right);
    QQuickItem* const first = Window().activeFocusItem();
    ASSERT_NE(first, list);
    const auto press = [&](Qt::Key key) {
        QTest::keyClick(&Window(), key);
        return Window().activeFocusItem();
    };
    QQuickItem* const last = press(Qt::Key_End);
    EXPECT_EQ(press(Qt::Key_Down), last) << "there is no control below the last one";
    EXPECT_EQ(press(Qt::Key_Home), first);
    EXPECT_NE(press(Qt::Key_PageDown), first);
    EXPECT_EQ(press(Qt::Key_PageUp), first);

    QQuickItem* content = first;
    while (content->metaObject()->indexOfMethod("jumpTo(double)") < 0) content = content->parentItem();
    QMetaObject::invokeMethod(content, "jumpTo", Q_ARG(double, 1e9));  // as the wheel does
    const double end = content->property("contentY").toDouble();
    ASSERT_GT(end, 100);
    press(Qt::Key_Down);
    QTest::qWait(300);  // time for the list to scroll away
    EXPECT_NEAR(content->property("contentY").toDouble(), end, 60);
}

TEST_F(Settings, LeadIntoTheSectionThatHasTheKeyboard) {
    Open(Media);
    QTest::keyClick(&Window(), Qt::Key_Down);
    ASSERT_EQ(Window().activeFocusItem()->property("text"), "Interface");
    QTest::keyClick(&Window(), Qt::Key_Right);
    EXPECT_NE(Window().activeFocusItem()->property("text"), "Interface");
    EXPECT_TRUE(Shows("Remote control mode"));
}

TEST_F(Settings, LeadBackToTheSectionFromEveryLine) {
    Open(General);
    const auto press = [&](Qt::Key key) {
        QTest::keyClick(&Window(), key);
        return Window().activeFocusItem();
    };
    for (int line = 0; line < 4; ++line) {
        press(Qt::Key_Right);
        for (int i = 0; i < line; ++i) press(Qt::Key_Down);
        ASSERT_NE(Window().activeFocusItem()->property("text"), "General") << line;
        for (int i = 0; i < 3 && Window().activeFocusItem()->property("text") != "General"; ++i) press(Qt::Key_Left);
        EXPECT_EQ(Window().activeFocusItem()->property("text"), "General") << line;
    }
    for (int i = 0; i < 10; ++i) press(Qt::Key_Down);
    EXPECT_EQ(Window().activeFocusItem()->property("text"), "Help") << "Down does not lead to the content beside";
}

TEST_F(Settings, LeadFromSectionToSectionInANarrowWindow) {
    Window().resize(500, 700);
    ASSERT_TRUE(Eventually([&] { return Window().contentItem()->width() == 500; }));
    Open(Media);
    const auto focused = [&] { return Window().activeFocusItem()->property("text").toString().toStdString(); };
    ASSERT_EQ(focused(), "Media");
    QTest::keyClick(&Window(), Qt::Key_Right);
    ASSERT_EQ(focused(), "Interface");
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Shows("Remote control mode"));
}

TEST_F(Settings, KeepTheChosenSectionInSightWhenTheWindowBecomesNarrow) {
    Open(Advanced);
    const auto place = [&](const char* text) {
        for (const auto* item : FindItems<QQuickItem>(*Window().contentItem()))
            if (item->isVisible() && item->inherits("QQuickTabButton") && item->property("text") == text)
                return item->mapRectToScene(item->boundingRect());
        return QRectF();
    };
    const auto isInSight = [&](const char* text) {
        return Eventually([&] {
            const QRectF tab = place(text);
            return !tab.isEmpty() && tab.left() >= 0 && tab.right() <= Window().width();
        });
    };
    for (const int width : {560, 360}) {
        Window().resize(width, 700);
        ASSERT_TRUE(Eventually([&] { return Window().contentItem()->width() == width; }));
        EXPECT_TRUE(isInSight("Advanced")) << width;
    }
    // An ordinary wheel turns up and down only.
    for (const auto& [angle, end] : {std::pair(12000, "General"), std::pair(-12000, "Advanced")}) {
        const QPointF middle(180, place("Advanced").center().y());
        QWheelEvent wheel(middle, Window().mapToGlobal(middle), {}, {0, angle}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&Window(), &wheel);
        EXPECT_TRUE(isInSight(end)) << end;
    }
}

TEST_F(Settings, KeepTheKeyboardWhenSomebodySignsOut) {
    Restrict(false);
    Open(MyTavu);
    ASSERT_TRUE(Shows("Sign out"));
    const auto isAt = [&](const char* text) {
        return Eventually([&] { return Window().activeFocusItem()->property("text") == text; });
    };
    ASSERT_TRUE(isAt("Account"));
    QTest::keyClick(&Window(), Qt::Key_Right);
    EXPECT_FALSE(Window().activeFocusItem()->property("text") == "Account")
        << "the focus reaches the first control, however far down it is";
    Find("Sign out")->forceActiveFocus(Qt::TabFocusReason);
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(isAt("Sign in")) << "the pressed button has disappeared";
    QTest::keyClick(&Window(), Qt::Key_Right);
    EXPECT_TRUE(isAt("Create an account"));
}

TEST_F(Settings, CountNetworkLoggingDown) {
    Restrict(false);
    Open(Advanced);
    ASSERT_TRUE(Shows("Network logging (20:00)"));
    program->process.preferences->LogFileTraceLevel.Set(TavuNet::TavuEventLevel::Verbose);
    ASSERT_TRUE(Eventually([&] { return Control("Network logging (20:00)")->isEnabled(); }));
    program->clock.Stop();
    Click(*Control("Network logging (20:00)"));
    EXPECT_TRUE(program->process.networkLogging->Value());
    program->clock.Advance(std::chrono::seconds(2));
    EXPECT_TRUE(Shows("Network logging (19:58)"));
    program->process.networkLogging->SetValue(false);  // as happens by itself when the time is up
    EXPECT_TRUE(Shows("Network logging (20:00)"));
    EXPECT_FALSE(Control("Network logging (20:00)")->property("checked").toBool());
}

TEST_F(Settings, SayThatNobodyTakesDiagnosticsAlsoWhenTheyAreClosedByThen) {
    const QTemporaryDir programs;
    const auto write = [&](const char* name, const QByteArray& text) {
        QFile file(programs.filePath(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
        file.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    };
    write("xdg-email", "#!/bin/sh\nwhile [ ! -e \"${0%/*}/end\" ]; do sleep 0.05; done\nexit 3\n");
    const auto end = qScopeGuard([path = qgetenv("PATH")] { qputenv("PATH", path); });
    qputenv("PATH", programs.path().toUtf8() + ":/usr/bin:/bin");
    program->clock.Stop();

    Open(Advanced);
    ASSERT_TRUE(Eventually([&] { return Control("Diagnostics"); }));
    Click(*Control("Diagnostics"));
    const auto isBusy = [&] { return !Control("Diagnostics")->isEnabled(); };
    EXPECT_TRUE(Eventually([&] { return !isBusy(); })) << "the button does not wait for the mail program";
    Press("Close");
    EXPECT_TRUE(Eventually([&] { return !Panel(); }));
    write("end", {});
    EXPECT_TRUE(Shows("Error sending diagnostics"));
    TakeFinishedPicture("settings-no-mail-program");
}
