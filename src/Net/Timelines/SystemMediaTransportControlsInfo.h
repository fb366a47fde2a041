#pragma once

#include "RepeatType.h"

#include <QUrl>

namespace TavuNet {

class Saved;

// The numbers are those of messages between our processes.
enum class MediaPlaybackType { Unknown = 0, Music = 1, Video = 2, Image = 3 };
enum class MediaPlaybackStatus { Closed = 0, Changing = 1, Stopped = 2, Playing = 3, Paused = 4 };

/// What the desktop's media controls show, as the window tells it to the process that plays music.
struct SystemMediaTransportControlsInfo {
    QString title;
    QString subtitle;
    MediaPlaybackType mediaType = MediaPlaybackType::Unknown;
    MediaPlaybackStatus status = MediaPlaybackStatus::Closed;
    RepeatType repeatState = RepeatType::None;
    bool isPreviousEnabled = false;
    bool isNextEnabled = false;
    bool isStepBackwardEnabled = false;
    bool isStepForwardEnabled = false;
    bool isStopEnabled = false;
    QUrl thumbnail;

    void Members(Saved& saved);
};

}  // namespace TavuNet
