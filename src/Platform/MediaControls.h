#pragma once

#include "ProcessWide.h"

#include <QDBusConnection>
#include <QObject>
#include <QVariantMap>

#include <optional>

namespace Platform {

/// The desktop's media widget, and the media keys that it takes (MPRIS). We are there as long as something is shown.
/// Other programs read all of it. Main thread only.
class MediaControls : public QObject, public ProcessWide<MediaControls> {
    Q_OBJECT
public:
    struct Playing {
        enum class Status { Playing, Paused, Stopped };

        QString title;
        QString subtitle;
        QString artFile;  ///< empty for none
        Status status = Status::Stopped;
        bool canSkipNext = false;
        bool canSkipPrevious = false;
    };
    enum class Button { Play, Pause, PlayPause, Stop, Next, Previous };

    MediaControls();
    ~MediaControls() override { Clear(); }

    void Show(const Playing& playing);
    void Clear();

    /// Of the player, by their names on the bus.
    const QVariantMap& Properties() const { return properties_; }

signals:
    void pressed(Platform::MediaControls::Button button);

private:
    QDBusConnection bus_{QString()};
    QVariantMap properties_;  ///< empty while we are not there
};

}  // namespace Platform
