#pragma once

#include "Credentials.h"

#include <Async/Object.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServerManager.h>
#include <Platform/Process/ProcessWide.h>

namespace Tavu {

/// Lets the application follow the server manager's account: the preferences learn whose they are, and everybody who
/// listens at the `EventManager` hears what happened. Who wants no question at the start (`MyTavuAutomaticSignIn`)
/// finds his account open. Main thread only.
class AccountFollower : public QObject, public Async::Object, public Platform::ProcessWide<AccountFollower> {
    Q_OBJECT
public:
    /// Before the manager is restored. All of them live longer.
    AccountFollower(TavuNet::TavuServerManager& manager, Preferences& preferences, EventManager& events);

    /// Opens the account for who wants no question. At the start it happens by itself.
    Async::Task<> UnlockIfAutomaticSignInAsync(std::stop_token account);

    /// Signs in with what the desktop keeps for the user, when nobody is signed in. Anybody may sit there, so a PIN is
    /// still asked for. What goes wrong is logged. Whoever calls it while it runs waits for the same answer:
    /// true when this has signed somebody in.
    Async::Task<bool> SignInFromCredentialsAsync();
    /// Asks the desktop already now for what the next call of that needs.
    void LookForCredentials() { credentials_ = Credentials::GetAsync(); }

private:
    Async::Task<bool> TrySignInFromPasswordVaultCredentialsAsync();
    void OnAccountChanged(TavuNet::AccountChange change);
    void KeepPinHash();

    TavuNet::TavuServerManager& manager_;
    Preferences& preferences_;
    EventManager& events_;
    std::optional<Async::Task<bool>> silentSignIn_;
    std::optional<Async::Task<std::optional<Credentials>>> credentials_;
    int signOuts_ = 0;  ///< a password from before the last one is of no use any more
};

}  // namespace Tavu
