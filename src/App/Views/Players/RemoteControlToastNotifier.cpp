#include "RemoteControlToastNotifier.h"

#include "Popups/Toast.h"

#include <Async/Clock.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/OtherPlayers/PlayerActivity.h>
#include <Foundation/Pages/IPageBase.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Devices/TavuPlayer.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

namespace {

/// A device that controls this one for a shorter time has only asked what plays here.
constexpr std::chrono::seconds shortestControl(1);

/// Whether the player that is being left goes on with a video or photos, and nobody asks whether to continue here: only
/// the page that controls them does, and music is asked about wherever the user is.
bool GoesOnThere() {
    const auto* page = PageNavigation::Current();
    if (page && page->IsRemoteControlPage()) return false;
    const auto isPlaying = [](TavuNet::MediaType type) { return IsPlaying(StateOnPlayer(type)); };
    using enum TavuNet::MediaType;
    return !isPlaying(Music) && (isPlaying(Video) || isPlaying(Photo));
}

}  // namespace

RemoteControlToastNotifier::RemoteControlToastNotifier(const EventManager& events) {
    const auto tellOfControllers = [this](const QString& text) {
        if (remoteControlNotificationsEnabled) Toast::Show({.title = tr("Remote Control"), .content = text});
    };
    // Each controller is a child with its name. The user hears of its end only when he was told of it.
    constexpr auto isTold = "isTold";
    const auto remove = [this](const QString& name) {
        bool wasTold = false;
        for (const QObject* controller : findChildren<QObject*>(name, Qt::FindDirectChildrenOnly)) {
            wasTold = wasTold || controller->property(isTold).toBool();
            delete controller;
        }
        return wasTold;
    };
    Platform::Listen(&events, &EventManager::remoteControllerAdded, this, [=, this](const QString& name) {
        auto* controller = new QObject(this);
        controller->setObjectName(name);
        Async::Clock::Current().CallAfter(shortestControl, controller, [=] {
            tellOfControllers(tr("This device is being controlled by %1").arg(name));
            controller->setProperty(isTold, true);
        });
    });
    Platform::Listen(&events, &EventManager::remoteControllerRemoved, this, [=](const QString& name) {
        if (remove(name)) tellOfControllers(tr("This device is no longer being controlled by %1").arg(name));
    });
    Platform::Listen(&events, &EventManager::allRemoteControllersRemoved, this, [=] {
        const bool wasTold = remove({});
        if (AppLifetimeStatus::Current()->IsSuspending()) return;  // the user has closed the application, and knows
        if (wasTold) tellOfControllers(tr("This device is no longer being controlled"));
    });

    const auto tellOfPlayers = [this](const QString& text) {
        if (playerNotificationsEnabled) Toast::Show({.title = tr("Players"), .content = text});
    };
    Platform::Listen(&events, &EventManager::unsubscribedFromPlayer, this, [=](const auto& player) {
        const QString text =
            GoesOnThere() ? tr("Disconnected from %1. Playback continues there.") : tr("Disconnected from %1");
        tellOfPlayers(text.arg(player->name));
    });
    Platform::Listen(&events, &EventManager::subscribedToPlayer, this, [=](const auto& player) {
        const auto* page = PageNavigation::Current();
        if (page && page->IsRemoteControlPage()) return;  // the page says so itself
        tellOfPlayers(tr("Controlling %1").arg(player->name));
    });
}

}  // namespace Tavu
