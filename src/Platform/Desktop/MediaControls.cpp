#include "MediaControls.h"

#include "Mpris.h"

#include <QDBusObjectPath>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusServiceWatcher>
#include <QUrl>

#include <cmath>

namespace Platform {

namespace {

const QString namePrefix = QStringLiteral("org.mpris.MediaPlayer2.");
const QString path = QStringLiteral("/org/mpris/MediaPlayer2");
const QString playerInterface = QStringLiteral("org.mpris.MediaPlayer2.Player");

/// Players report their position every now and then, a little late. Smaller differences are no seek.
constexpr std::chrono::seconds smallestJump(2);

qlonglong ToMicroseconds(std::chrono::microseconds time) { return time.count(); }

const char* ToText(MediaControls::Playing::Repeat repeat) {
    using enum MediaControls::Playing::Repeat;
    return repeat == Track ? "Track" : repeat == Playlist ? "Playlist" : "None";
}

QVariantMap ToProperties(const MediaControls::Playing& playing) {
    using enum MediaControls::Playing::Status;
    const QString status = playing.status == Playing ? "Playing" : playing.status == Paused ? "Paused" : "Stopped";
    QVariantMap metadata{{"mpris:trackid", QVariant::fromValue(QDBusObjectPath("/com/tavuapp/Tavu/Playing"))},
                         {"xesam:title", playing.title}};
    if (!playing.subtitle.isEmpty()) metadata["xesam:artist"] = QStringList{playing.subtitle};
    if (!playing.album.isEmpty()) metadata["xesam:album"] = playing.album;
    if (!playing.artFile.isEmpty()) metadata["mpris:artUrl"] = QUrl::fromLocalFile(playing.artFile).toString();
    if (playing.duration.count() > 0) metadata["mpris:length"] = ToMicroseconds(playing.duration);
    return {{"PlaybackStatus", status},
            {"LoopStatus", ToText(playing.repeat)},
            {"Metadata", metadata},
            {"CanGoNext", playing.canSkipNext},
            {"CanGoPrevious", playing.canSkipPrevious},
            {"CanSeek", playing.canSeek && playing.duration.count() > 0},
            {"Volume", playing.volume.value_or(1)}};
}

/// To be sent without waiting for the answer: a bus that hangs must not stop the window.
QDBusMessage CallToBus(const char* method, const QString& name) {
    const QString bus = QStringLiteral("org.freedesktop.DBus");
    return QDBusMessage::createMethodCall(bus, "/org/freedesktop/DBus", bus, method) << name;
}

}  // namespace

MediaControls::MediaControls(const QString& player) : name_(namePrefix + player) {
    new MprisApplication(*this);  // this object owns both
    new MprisPlayer(*this);
}

void MediaControls::GiveWayTo(const QString& player) {
    const auto follow = [this](bool isOtherShown) {
        isOtherShown_ = isOtherShown;
        if (hasPlaying_) Show(playing_);
    };
    const QDBusConnection bus = QDBusConnection::sessionBus();
    const QString name = namePrefix + player;
    const auto* others = new QDBusServiceWatcher(name, bus, QDBusServiceWatcher::WatchForOwnerChange, this);
    connect(others, &QDBusServiceWatcher::serviceOwnerChanged, this,
            [follow](const QString&, const QString&, const QString& owner) { follow(!owner.isEmpty()); });
    // The other player may be on the bus already.
    auto* answer = new QDBusPendingCallWatcher(bus.asyncCall(CallToBus("NameHasOwner", name)), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [follow, answer] {
        follow(QDBusPendingReply<bool>(*answer).value());
        answer->deleteLater();
    });
}

std::chrono::milliseconds MediaControls::Position() const {
    std::chrono::milliseconds position = playing_.position;
    if (playing_.status == Playing::Status::Playing && playing_.isMoving)
        position += duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - playing_.measured);
    return playing_.duration.count() > 0 ? std::min(position, playing_.duration) : position;
}

void MediaControls::SeekBy(std::chrono::microseconds distance) {
    const std::chrono::microseconds duration = playing_.duration;  // the distance may be any number
    const auto position = Position() + std::clamp(distance, -duration, duration);
    if (properties_.value("CanSeek").toBool() && position > duration) emit pressed(Button::Next);
    else SeekTo(std::max(position, {}));
}

void MediaControls::SeekTo(std::chrono::microseconds position) {
    if (properties_.value("CanSeek").toBool() && position.count() >= 0 && position <= playing_.duration)
        emit seekRequested(duration_cast<std::chrono::milliseconds>(position));
}

void MediaControls::SetVolume(double volume) {
    if (playing_.volume && !std::isnan(volume)) emit volumeRequested(std::clamp(volume, 0., 1.));
}

void MediaControls::Show(const Playing& playing) {
    const auto expected = Position();
    playing_ = playing;
    hasPlaying_ = true;
    if (isOtherShown_ && playing.status != Playing::Status::Playing) return Withdraw();
    const QVariantMap before = std::exchange(properties_, ToProperties(playing));
    if (before.isEmpty()) {
        bus_ = QDBusConnection::sessionBus();
        bus_.registerObject(path, this);
        constexpr uint withoutFlags = 0;
        bus_.send(CallToBus("RequestName", name_) << withoutFlags);
        return;
    }
    QVariantMap changes;
    for (auto property = properties_.cbegin(); property != properties_.cend(); ++property)
        if (before.value(property.key()) != property.value()) changes.insert(property.key(), property.value());
    // Qt does not emit this signal by itself.
    QDBusMessage changed = QDBusMessage::createSignal(path, "org.freedesktop.DBus.Properties", "PropertiesChanged");
    if (!changes.isEmpty()) bus_.send(changed << playerInterface << changes << QStringList());
    if (std::chrono::abs(Position() - expected) >= smallestJump)
        bus_.send(QDBusMessage::createSignal(path, playerInterface, "Seeked") << ToMicroseconds(Position()));
}

void MediaControls::Clear() {
    hasPlaying_ = false;
    Withdraw();
}

void MediaControls::Withdraw() {
    if (properties_.isEmpty()) return;
    properties_.clear();
    bus_.send(CallToBus("ReleaseName", name_));
    bus_.unregisterObject(path);
}

}  // namespace Platform
