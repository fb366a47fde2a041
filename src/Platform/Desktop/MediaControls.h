#pragma once

#include <Platform/Process/ProcessWide.h>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QObject>
#include <QVariantMap>

#include <chrono>

namespace Platform {

/// The desktop's media widget, and the media keys that it takes (MPRIS). We are there as long as something is shown.
/// Other programs read all of it. Main thread only.
class MediaControls : public QObject, public ProcessWide<MediaControls> {
    Q_OBJECT
public:
    struct Playing {
        enum class Status { Playing, Paused, Stopped };
        enum class Repeat { None, Track, Playlist };

        QString title;
        QString subtitle;
        QString artFile;  ///< empty for none
        Status status = Status::Stopped;
        Repeat repeat = Repeat::None;
        bool canSkipNext = false;
        bool canSkipPrevious = false;
        std::chrono::milliseconds duration{};  ///< 0 when nobody knows it
        std::chrono::milliseconds position{};
        bool isMoving = true;  ///< when it plays. Else it waits for more
        std::chrono::steady_clock::time_point measured = std::chrono::steady_clock::now();  ///< when it was there
    };
    enum class Button { Play, Pause, PlayPause, Stop, Next, Previous };

    /// `player` tells our processes apart.
    explicit MediaControls(const QString& player = QStringLiteral("tavu"));
    ~MediaControls() override { Clear(); }

    /// What does not play here goes from the desktop as long as `player`, another of our processes, shows something:
    /// whoever presses a button then means that.
    void GiveWayTo(const QString& player);

    /// Nobody need call it for a position that moves with the time.
    void Show(const Playing& playing);
    void Clear();

    /// Of the player, by their names on the bus.
    const QVariantMap& Properties() const { return properties_; }
    /// Where the player is just now.
    std::chrono::milliseconds Position() const;

signals:
    void pressed(Platform::MediaControls::Button button);

private:
    void Withdraw();

    const QString name_;
    QDBusConnection bus_{QString()};
    Playing playing_;
    bool hasPlaying_ = false;
    bool isOtherShown_ = false;
    QVariantMap properties_;  ///< empty while we are not there
};

}  // namespace Platform
