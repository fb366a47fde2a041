#pragma once

#include "PlayingPage.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/ThisPlayer/PlayerRequestHandler.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Support/Await.h>
#include <Support/Containers.h>

/// A device that takes commands and pretends to play. The controller "remote" has the address 127.0.0.5.
struct PlayerEndpointTest : testing::Test {
    PlayerEndpointTest() {
        preferences->ListenForRemoteControlCommands.Set(true);
        TavuNet::TavuDefaultHttpHeaders::SetCurrent({.clientIdentifier = preferences->DeviceUuid()});
    }

    /// Ends like the application: all coroutines have to end before the objects that they use are destroyed.
    ~PlayerEndpointTest() override {
        lifetime.OnSuspending(Tavu::ExtendedExecution::Denied);
        player.reset();
        for (const auto& coroutine : Async::Home::Leave(std::chrono::seconds(30))) ADD_FAILURE() << coroutine;
    }

    Tavu::PlayerCommand Command(const QString& address, const QByteArray& controller = "remote") const {
        return {.path = TavuNet::StripQueryString(address),
                .query = address.contains('?') ? TavuNet::ParseQueryString(address) : TavuNet::QueryStringBuilder(),
                .headers = {{"X-Tavu-Client-Identifier", controller},
                            {"X-Tavu-Device-Name", "Phone of " + controller},
                            {"X-Tavu-Target-Client-Identifier", preferences->DeviceUuid().toUtf8()}},
                .peer = QHostAddress("127.0.0.5")};
    }
    /// Returns the status, followed by the body if there is one.
    QByteArray Ask(const Tavu::PlayerCommand& command) const {
        return ToText(Await(player->HandleRequestAsync(command)));
    }
    QByteArray Ask(const QString& address, const QByteArray& controller = "remote") const {
        return Ask(Command(address, controller));
    }
    static QByteArray ToText(const TavuNet::TavuHttpAnswer& answer) {
        const QByteArray body = answer.body ? answer.body->readAll() : QByteArray();
        return QByteArray::number(answer.statusCode) + (body.isEmpty() ? "" : " ") + body;
    }

    Async::ManualClock clock;
    Tavu::EventManager events;
    Tavu::AppLifetimeStatus lifetime;
    const std::shared_ptr<Tavu::Preferences> preferences =
        Async::Make<Tavu::Preferences>(TavuNet::MediaResolution{1920, 1080});
    TavuNet::TavuServerManager manager;
    std::shared_ptr<PlayingPage> page = Async::Make<PlayingPage>();
    std::shared_ptr<Tavu::PlayerRequestHandler> player = Async::Make<Tavu::PlayerRequestHandler>(
        Tavu::PlayerRequestHandler::Dependencies{*preferences, manager, events, lifetime, clock});
};
