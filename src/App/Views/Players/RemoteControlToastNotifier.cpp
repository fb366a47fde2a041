#include "RemoteControlToastNotifier.h"

#include "Popups/Toast.h"

#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Net/Devices/TavuPlayer.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

RemoteControlToastNotifier::RemoteControlToastNotifier(const EventManager& events) {
    const auto tellOfControllers = [this](const QString& text) {
        if (remoteControlNotificationsEnabled) Toast::Show({.title = tr("Remote Control"), .content = text});
    };
    Platform::Listen(&events, &EventManager::remoteControllerAdded, this, [=](const QString& name) {
        tellOfControllers(tr("This device is being controlled by %1").arg(name));
    });
    Platform::Listen(&events, &EventManager::remoteControllerRemoved, this, [=](const QString& name) {
        tellOfControllers(tr("This device is no longer being controlled by %1").arg(name));
    });
    Platform::Listen(&events, &EventManager::allRemoteControllersRemoved, this, [=] {
        if (AppLifetimeStatus::Current()->IsSuspending()) return;  // the user has closed the application, and knows
        tellOfControllers(tr("This device is no longer being controlled"));
    });

    const auto tellOfPlayers = [this](const QString& text) {
        if (playerNotificationsEnabled) Toast::Show({.title = tr("Players"), .content = text});
    };
    Platform::Listen(&events, &EventManager::unsubscribedFromPlayer, this,
                     [=](const auto& player) { tellOfPlayers(tr("Disconnected from %1").arg(player->name)); });
    Platform::Listen(&events, &EventManager::subscribedToPlayer, this,
                     [=](const auto& player) { tellOfPlayers(tr("Controlling %1").arg(player->name)); });
}

}  // namespace Tavu
