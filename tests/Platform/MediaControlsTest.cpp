#include <Platform/Desktop/MediaControls.h>

#include <Support/Await.h>
#include <Support/PrivateBus.h>

#include <QDBusInterface>
#include <QDBusPendingReply>
#include <QDBusServiceWatcher>

using Platform::MediaControls;

namespace {

/// A media widget of the desktop.
class Widget : public QObject {
    Q_OBJECT
public:
    explicit Widget(const QString& address) : bus(QDBusConnection::connectToBus(address, "Widget")) {
        bus.connect(name, path, properties, "PropertiesChanged", this,
                    SLOT(OnPropertiesChanged(QString, QVariantMap, QStringList)));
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
    Q_SLOT void OnPropertiesChanged(const QString&, const QVariantMap& changes, const QStringList&) {
        heard.insert(changes);
    }

    const QString name = "org.mpris.MediaPlayer2.tavu", path = "/org/mpris/MediaPlayer2",
                  player = "org.mpris.MediaPlayer2.Player", properties = "org.freedesktop.DBus.Properties";
    QDBusConnection bus;
    QVariantMap heard;
};

}  // namespace

TEST(MediaControlsTest, ShowsWhatPlaysAndTakesCommands) {
    const PrivateBus bus;
    MediaControls controls;
    Widget widget(bus.Address());
    EXPECT_FALSE(widget.IsThere());

    MediaControls::Playing playing{.title = "Harbour Lights",
                                   .subtitle = "The Pilot",
                                   .artFile = "/tmp/a b.png",
                                   .status = MediaControls::Playing::Status::Playing,
                                   .canSkipNext = true};
    controls.Show(playing);
    ASSERT_TRUE(Eventually([&] { return widget.IsThere(); }));
    const QVariantMap seen = widget.Read();
    EXPECT_EQ(seen["PlaybackStatus"], "Playing");
    EXPECT_EQ(seen["CanGoNext"], true);
    EXPECT_EQ(seen["CanGoPrevious"], false);
    const auto metadata = qdbus_cast<QVariantMap>(seen["Metadata"]);
    EXPECT_EQ(metadata["xesam:title"], "Harbour Lights");
    EXPECT_EQ(metadata["xesam:artist"], QStringList{"The Pilot"});
    EXPECT_EQ(metadata["mpris:artUrl"], "file:///tmp/a b.png");

    playing.status = MediaControls::Playing::Status::Paused;
    controls.Show(playing);
    ASSERT_TRUE(Eventually([&] { return !widget.heard.isEmpty(); }));
    EXPECT_EQ(widget.heard, (QVariantMap{{"PlaybackStatus", "Paused"}})) << "and nothing else";

    std::vector<MediaControls::Button> pressed;
    QObject::connect(&controls, &MediaControls::pressed, [&](auto button) { pressed.push_back(button); });
    widget.Call(widget.player, "PlayPause");
    widget.Call(widget.player, "Next");
    EXPECT_EQ(pressed, (std::vector{MediaControls::Button::PlayPause, MediaControls::Button::Next}));

    controls.Clear();
    EXPECT_TRUE(Eventually([&] { return !widget.IsThere(); }));
}

#include "MediaControlsTest.moc"
