#pragma once

#include "ApplicationBehavior.h"

namespace TavuNet {
class MyTavuPubSubClient;
class TavuServerManager;
}  // namespace TavuNet

namespace Tavu {

class AppCore;
class IServerFinder;
class PlayerRequestHandler;
class Preferences;
class PubSubPlayerRequestHandler;

/// Keeps the channel of the account service open, through which other devices reach this one, while the window is
/// active and somebody is signed in.
class ApplicationPubSubBehavior : public ApplicationBehavior {
public:
    ApplicationPubSubBehavior(const Preferences& preferences, const TavuNet::TavuServerManager& manager,
                              TavuNet::MyTavuPubSubClient& client)
        : preferences_(preferences), manager_(manager), client_(client) {}

    void OnInitializingProcess() override;
    void OnActivated(bool isActive) override;

private:
    void Update();

    const Preferences& preferences_;
    const TavuNet::TavuServerManager& manager_;
    TavuNet::MyTavuPubSubClient& client_;
    bool isInitialized_ = false;
    /// A flag and no counter: when the machine falls asleep, "not active" is also reported for an inactive window.
    bool isActive_ = false;
    QString accessToken_;  ///< the token with which the channel was opened; empty while it is closed
};

/// Handles remote control commands that arrive through the account service's channel, if the user allows them.
class CompanionPubSubApplicationBehavior : public ApplicationBehavior {
public:
    CompanionPubSubApplicationBehavior(const Preferences& preferences, TavuNet::MyTavuPubSubClient& client,
                                       std::shared_ptr<PubSubPlayerRequestHandler> handler)
        : preferences_(preferences), client_(client), handler_(std::move(handler)) {}

    void OnInitializingProcess() override;

private:
    const Preferences& preferences_;
    TavuNet::MyTavuPubSubClient& client_;
    const std::shared_ptr<PubSubPlayerRequestHandler> handler_;
};

/// Tells the devices that control this one at once when it is suspended.
class DisconnectControllersApplicationBehavior : public ApplicationBehavior {
public:
    DisconnectControllersApplicationBehavior(AppCore& core, std::shared_ptr<PlayerRequestHandler> player)
        : core_(core), player_(std::move(player)) {}

    void OnSuspending() override;

private:
    AppCore& core_;
    const std::shared_ptr<PlayerRequestHandler> player_;
};

/// Announces this device in the local network as a player and as a server, as far as the user allows it.
class ManageBcnAnnouncementStatusApplicationBehavior : public ApplicationBehavior {
public:
    ManageBcnAnnouncementStatusApplicationBehavior(const Preferences& preferences, IServerFinder& finder)
        : preferences_(preferences), finder_(finder) {}

    void OnInitializingProcess() override;
    void OnSuspending() override;
    void OnResuming() override;

private:
    const Preferences& preferences_;
    IServerFinder& finder_;
};

}  // namespace Tavu
