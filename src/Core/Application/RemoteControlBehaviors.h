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

/// Other devices reach this one through the account service while somebody uses it and is signed in.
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
    bool isActive_ = false;  ///< no count: sleep says "not active" of a window that is not, too
    QString accessToken_;    ///< of whom the channel is open for; empty while nobody wants it
};

/// Takes the commands that come that way, if the user wants any.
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

/// Whoever controls this device hears at once that it goes.
class DisconnectControllersApplicationBehavior : public ApplicationBehavior {
public:
    DisconnectControllersApplicationBehavior(AppCore& core, std::shared_ptr<PlayerRequestHandler> player)
        : core_(core), player_(std::move(player)) {}

    void OnSuspending() override;

private:
    AppCore& core_;
    const std::shared_ptr<PlayerRequestHandler> player_;
};

/// Shows this device to others in the local network, as far as the user wants that.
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
