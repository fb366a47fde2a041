#include <Foundation/Display/DisplayActiveScope.h>
#include <Platform/Desktop/ScreenSaver.h>

#include <Support/Await.h>
#include <Support/PrivateBus.h>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusVirtualObject>

using Tavu::DisplayActiveScope;

namespace {

/// A fake screen saver service, which returns a cookie for each request to keep the display on.
class FakeScreenSaver : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.ScreenSaver")
public:
    explicit FakeScreenSaver(const QString& bus) : bus_(QDBusConnection::connectToBus(bus, "ScreenSaver")) {
        bus_.registerObject("/org/freedesktop/ScreenSaver", this, QDBusConnection::ExportAllSlots);
        bus_.registerService("org.freedesktop.ScreenSaver");
    }

    std::map<uint, QString> reasons;
    uint cookies = 0;

public slots:
    uint Inhibit(const QString&, const QString& reason) {
        reasons[++cookies] = reason;
        return cookies;
    }
    void UnInhibit(uint cookie) { reasons.erase(cookie); }

private:
    QDBusConnection bus_;
};

/// A fake portal, which returns a handle for each such request. Closing the handle ends the request.
class FakePortal : public QDBusVirtualObject {
public:
    explicit FakePortal(const QString& bus) : bus_(QDBusConnection::connectToBus(bus, "portal")) {
        bus_.registerVirtualObject("/org/freedesktop/portal/desktop", this, QDBusConnection::SubPath);
        bus_.registerService("org.freedesktop.portal.Desktop");
    }

    QStringList calls;

    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override {
        calls << message.path().section('/', -1) + ' ' + message.member() + ' ' + message.signature();
        const QDBusObjectPath handle("/org/freedesktop/portal/desktop/request/film");
        return bus.send(message.createReply(QVariant::fromValue(handle)));
    }

private:
    QDBusConnection bus_;
};

struct DisplayActiveScopeTest : testing::Test {
    PrivateBus bus;
};

}  // namespace

TEST_F(DisplayActiveScopeTest, KeepsTheDisplayOnUntilNobodyNeedsIt) {
    FakeScreenSaver screenSaver(bus.Address());

    auto film = std::make_optional<DisplayActiveScope>();
    auto upload = std::make_optional<DisplayActiveScope>();
    EXPECT_TRUE(Eventually([&] { return screenSaver.reasons.size() == 1; }));
    EXPECT_EQ(screenSaver.reasons[1], "Playing or transferring media");

    film.reset();
    const DisplayActiveScope slideshow = *upload;
    upload.reset();
    film.emplace();
    QCoreApplication::processEvents();
    EXPECT_EQ(screenSaver.cookies, 1) << "one request for all";
}

TEST_F(DisplayActiveScopeTest, LetsTheDisplayTurnOffEvenWhenThatComesFirst) {
    FakeScreenSaver screenSaver(bus.Address());
    {
        const DisplayActiveScope glance;
    }
    EXPECT_TRUE(Eventually([&] { return screenSaver.cookies == 1 && screenSaver.reasons.empty(); }));

    const DisplayActiveScope film;
    EXPECT_TRUE(Eventually([&] { return screenSaver.reasons.size() == 1; }));
}

TEST_F(DisplayActiveScopeTest, AsksThePortalWhereTheDesktopHasNoService) {
    const FakePortal portal(bus.Address());
    std::optional film(DisplayActiveScope{});
    EXPECT_TRUE(Eventually([&] { return portal.calls == QStringList{"desktop Inhibit sua{sv}"}; }));
    film.reset();
    EXPECT_TRUE(Eventually([&] { return portal.calls.last() == "film Close "; }));
}

TEST_F(DisplayActiveScopeTest, LeavesItToTheWindowSystemWhereNobodyElseListens) {
    std::weak_ptr<const int> observer;
    Platform::keepDisplayOnByWindow = [&] {
        const auto kept = std::make_shared<const int>();
        observer = kept;
        return kept;
    };
    auto [film, end] = Async::Defer();
    const auto display = Platform::KeepDisplayOnAsync("film", end);
    Async::Home::Settle();
    EXPECT_FALSE(observer.expired());
    film = {};
    Await(display);
    EXPECT_TRUE(observer.expired());
}

TEST_F(DisplayActiveScopeTest, SaysWhenNobodyKeepsTheDisplayOn) {
    const auto [film, end] = Async::Defer();
    EXPECT_THROW(Await(Platform::KeepDisplayOnAsync("film", end)), std::runtime_error);
}

#include "DisplayActiveScopeTest.moc"
