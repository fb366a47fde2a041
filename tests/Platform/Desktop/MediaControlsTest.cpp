#include <Platform/Desktop/MediaControls.h>

#include <Support/Await.h>
#include <Support/PrivateBus.h>

#include <QDBusConnectionInterface>
#include <QDBusInterface>
#include <QDBusPendingReply>
#include <QDBusServiceWatcher>

using Platform::MediaControls;
using namespace std::chrono_literals;

namespace {

/// A media widget of the desktop.
class Widget : public QObject {
    Q_OBJECT
public:
    explicit Widget(const QString& address) : bus(QDBusConnection::connectToBus(address, "Widget")) {
        bus.connect(name, path, properties, "PropertiesChanged", this,
                    SLOT(OnPropertiesChanged(QString, QVariantMap, QStringList)));
        bus.connect(name, path, player, "Seeked", this, SLOT(OnSeeked(qlonglong)));
    }
    ~Widget() override { QDBusConnection::disconnectFromBus("Widget"); }

    QDBusMessage Call(const QString& interface, const QString& method, const QVariantList& arguments = {}) {
        QDBusMessage call = QDBusMessage::createMethodCall(name, path, interface, method);
        call.setArguments(arguments);
        const QDBusPendingCall answer = bus.asyncCall(call);
        Eventually([&] { return answer.isFinished(); });
        return answer.reply();
    }
    bool IsThere() { return Call("org.freedesktop.DBus.Peer", "Ping").type() == QDBusMessage::ReplyMessage; }
    QVariantMap Read() { return qdbus_cast<QVariantMap>(Call(properties, "GetAll", {player}).arguments().value(0)); }
    QVariant Read(const QString& interface, const QString& property) {
        return Call(properties, "Get", {interface, property}).arguments().value(0).value<QDBusVariant>().variant();
    }
    Q_SLOT void OnSeeked(qlonglong position) { seeked.push_back(position); }
    Q_SLOT void OnPropertiesChanged(const QString&, const QVariantMap& changes, const QStringList&) {
        heard.insert(changes);
    }

    const QString name = "org.mpris.MediaPlayer2.tavu", path = "/org/mpris/MediaPlayer2",
                  player = "org.mpris.MediaPlayer2.Player", properties = "org.freedesktop.DBus.Properties";
    QDBusConnection bus;
    QVariantMap heard;
    std::vector<qlonglong> seeked;
};

}  // namespace

TEST(MediaControlsTest, ShowsWhatPlaysAndTakesCommands) {
    const PrivateBus bus;
    MediaControls controls;
    Widget widget(bus.Address());
    EXPECT_FALSE(widget.IsThere());

    MediaControls::Playing playing{.title = "Harbour Lights",
                                   .subtitle = "The Pilot",
                                   .album = "Night Charts",
                                   .artFile = "/tmp/a b.png",
                                   .status = MediaControls::Playing::Status::Playing,
                                   .canSkipNext = true,
                                   .duration = 3min,
                                   .position = 20s};
    controls.Show(playing);
    ASSERT_TRUE(Eventually([&] { return widget.IsThere(); }));
    const QVariantMap seen = widget.Read();
    EXPECT_EQ(seen["PlaybackStatus"], "Playing");
    EXPECT_EQ(seen["CanGoNext"], true);
    EXPECT_EQ(seen["CanGoPrevious"], false);
    const auto metadata = qdbus_cast<QVariantMap>(seen["Metadata"]);
    EXPECT_EQ(metadata["xesam:title"], "Harbour Lights");
    EXPECT_EQ(metadata["xesam:artist"], QStringList{"The Pilot"});
    EXPECT_EQ(metadata["xesam:album"], "Night Charts");
    EXPECT_EQ(metadata["mpris:artUrl"], "file:///tmp/a b.png");
    EXPECT_EQ(metadata["mpris:length"], 180'000'000);
    const QString application = "org.mpris.MediaPlayer2";
    EXPECT_EQ(widget.Read(application, "CanRaise"), true);
    EXPECT_EQ(widget.Read(application, "DesktopEntry"), "com.tavuapp.Tavu");
    const qlonglong position = widget.Read(widget.player, "Position").toLongLong();
    EXPECT_GE(position, 20'000'000);
    EXPECT_TRUE(Eventually([&] { return widget.Read(widget.player, "Position").toLongLong() > position; }));

    playing.status = MediaControls::Playing::Status::Paused;
    playing.position = controls.Position();
    controls.Show(playing);
    ASSERT_TRUE(Eventually([&] { return !widget.heard.isEmpty(); }));
    EXPECT_EQ(widget.heard, (QVariantMap{{"PlaybackStatus", "Paused"}})) << "and nothing else";

    EXPECT_TRUE(widget.seeked.empty());
    playing.position = 90s;
    controls.Show(playing);
    EXPECT_TRUE(Eventually([&] { return !widget.seeked.empty(); }));
    EXPECT_EQ(widget.seeked, (std::vector<qlonglong>{90'000'000}));
    EXPECT_EQ(widget.Read(widget.player, "Position"), 90'000'000);

    std::vector<MediaControls::Button> pressed;
    QObject::connect(&controls, &MediaControls::pressed, [&](auto button) { pressed.push_back(button); });
    widget.Call(widget.player, "PlayPause");
    widget.Call(widget.player, "Next");
    EXPECT_EQ(pressed, (std::vector{MediaControls::Button::PlayPause, MediaControls::Button::Next}));

    std::vector<std::chrono::milliseconds> wanted;
    std::vector<double> volumes;
    QObject::connect(&controls, &MediaControls::seekRequested, [&](auto position) { wanted.push_back(position); });
    QObject::connect(&controls, &MediaControls::volumeRequested, [&](double volume) { volumes.push_back(volume); });
    const auto seek = [&](qlonglong distance) { widget.Call(widget.player, "Seek", {distance}); };
    const auto goTo = [&](qlonglong position) {
        widget.Call(widget.player, "SetPosition", {QVariant::fromValue(QDBusObjectPath("/track")), position});
    };
    const auto setVolume = [&](double volume) {
        widget.Call(widget.properties, "Set", {widget.player, "Volume", QVariant::fromValue(QDBusVariant(volume))});
    };
    seek(5'000'000);
    setVolume(0.5);
    EXPECT_TRUE(wanted.empty() && volumes.empty()) << "neither is possible";
    playing.canSeek = true;
    playing.volume = 0.25;
    controls.Show(playing);
    EXPECT_EQ(widget.Read(widget.player, "CanSeek"), true);
    EXPECT_EQ(widget.Read(widget.player, "Volume"), 0.25);
    seek(5'000'000);
    seek(std::numeric_limits<qlonglong>::min());
    goTo(60'000'000);
    goTo(-1);
    goTo(181'000'000);
    EXPECT_EQ(wanted, (std::vector<std::chrono::milliseconds>{95s, 0s, 60s}));
    seek(std::numeric_limits<qlonglong>::max());
    EXPECT_EQ(pressed.size(), 3u) << "behind the end follows the next item";
    setVolume(7);
    EXPECT_EQ(volumes, std::vector{1.});

    controls.Clear();
    EXPECT_TRUE(Eventually([&] { return !widget.IsThere(); }));
}

TEST(MediaControlsTest, ShowsNoPausedMusicBesideAFilm) {
    const PrivateBus bus;
    MediaControls window, music("tavu.music");
    const auto areThere = [](bool isWindowThere, bool isMusicThere) {
        const auto isThere = [](const QString& player) {
            return QDBusConnection::sessionBus().interface()->isServiceRegistered("org.mpris.MediaPlayer2." + player);
        };
        return Eventually([&] { return isThere("tavu") == isWindowThere && isThere("tavu.music") == isMusicThere; });
    };
    const MediaControls::Playing film{.title = "Overwinter", .status = MediaControls::Playing::Status::Playing};
    MediaControls::Playing song{.title = "Night Bus", .status = MediaControls::Playing::Status::Paused};
    window.Show(film);
    music.GiveWayTo("tavu");
    music.Show(song);
    EXPECT_TRUE(areThere(true, false));
    song.status = MediaControls::Playing::Status::Playing;
    music.Show(song);
    EXPECT_TRUE(areThere(true, true));
    song.status = MediaControls::Playing::Status::Paused;
    music.Show(song);
    EXPECT_TRUE(areThere(true, false));
    window.Clear();
    EXPECT_TRUE(areThere(false, true)) << "it can go on";
    window.Show(film);
    EXPECT_TRUE(areThere(true, false));
    music.Clear();
    window.Clear();
    EXPECT_TRUE(areThere(false, false));
}

#include "MediaControlsTest.moc"
