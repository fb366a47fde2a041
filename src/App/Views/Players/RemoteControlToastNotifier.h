#pragma once

#include <Foundation/Events/EventManager.h>

namespace Tavu {

/// Tells the user when another device begins or ceases to control this one, and when this one controls another player.
/// Main thread only.
class RemoteControlToastNotifier : public QObject {
    Q_OBJECT
public:
    explicit RemoteControlToastNotifier(const EventManager& events);

    bool playerNotificationsEnabled = true;         ///< about players that this device controls
    bool remoteControlNotificationsEnabled = true;  ///< about devices that control this one
};

}  // namespace Tavu
