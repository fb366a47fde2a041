#pragma once

#include <Async/Object.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServerManager.h>

namespace Tavu {

/// Lets the application follow the server manager's account: the preferences learn whose they are, and everybody who
/// listens at the `EventManager` hears what happened. Who wants no question at the start (`MyTavuAutomaticSignIn`)
/// finds his account open. Main thread only.
class AccountFollower : public QObject, public Async::Object {
    Q_OBJECT
public:
    /// Before the manager is restored. All of them live longer.
    AccountFollower(TavuNet::TavuServerManager& manager, Preferences& preferences, EventManager& events);

private:
    void OnAccountChanged(TavuNet::AccountChange change);
    Async::Task<> UnlockAutomaticallyAsync(std::stop_token);
    void KeepPinHash();

    TavuNet::TavuServerManager& manager_;
    Preferences& preferences_;
    EventManager& events_;
};

}  // namespace Tavu
