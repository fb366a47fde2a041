#pragma once

#include <Platform/Process/ProcessWide.h>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QObject>
#include <QVariantMap>

#include <chrono>
#include <optional>

namespace Platform {

/// The desktop's media widget and media keys (MPRIS). We are on the bus as long as something is shown there. Other
/// programs can read all of it. Main thread only.
class MediaControls : public QObject, public ProcessWide<MediaControls> {
    Q_OBJECT
public:
    struct Playing {
        enum class Status { Playing, Paused, Stopped };
        enum class Repeat { None, Track, Playlist };

        QString title;
        QString subtitle;
        QString album;    ///< empty for none
        QString artFile;  ///< empty for none
        Status status = Status::Stopped;
        Repeat repeat = Repeat::None;
        bool canSkipNext = false;
        bool canSkipPrevious = false;
        bool canSeek = false;
        std::optional<double> volume;          ///< from 0 to 1; none when the widget cannot set it
        std::chrono::milliseconds duration{};  ///< 0 when unknown
        std::chrono::milliseconds position{};
        bool isMoving = true;  ///< false while it plays but waits for data
        std::chrono::steady_clock::time_point measured = std::chrono::steady_clock::now();  ///< time of `position`
    };
    enum class Button { Play, Pause, PlayPause, Stop, Next, Previous };

    /// `player` is a different name for each of our processes.
    explicit MediaControls(const QString& player = QStringLiteral("tavu"));
    ~MediaControls() override { Clear(); }

    /// While `player`, another of our processes, shows something, hides what is not playing here from the desktop: the
    /// media keys are then meant for that process.
    void GiveWayTo(const QString& player);

    /// Not needed for a position that only moves with the time.
    void Show(const Playing& playing);
    void Clear();

    /// The MPRIS properties of the player, by name.
    const QVariantMap& Properties() const { return properties_; }
    /// The player's present position.
    std::chrono::milliseconds Position() const;

    // Requests of the desktop, for `Mpris.h`.

    /// A position behind the end leads to the next item.
    void SeekBy(std::chrono::microseconds distance);
    void SeekTo(std::chrono::microseconds position);
    void SetVolume(double volume);

signals:
    void pressed(Platform::MediaControls::Button button);
    void seekRequested(std::chrono::milliseconds position);
    void volumeRequested(double volume);

private:
    void Withdraw();

    const QString name_;
    QDBusConnection bus_{QString()};
    Playing playing_;
    bool hasPlaying_ = false;
    bool isOtherShown_ = false;
    QVariantMap properties_;  ///< empty while we are not on the bus
};

}  // namespace Platform
