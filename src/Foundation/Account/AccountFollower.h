#pragma once

#include "Credentials.h"

#include <Async/Object.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServerManager.h>
#include <Platform/Process/ProcessWide.h>

namespace Tavu {

/// Tells the preferences whose values to use, and signs in and unlocks the account at the start for a user who does not
/// want to be asked (`MyTavuAutomaticSignIn`, which each user chooses for their own account). Main thread only.
class AccountFollower : public QObject, public Async::Object, public Platform::ProcessWide<AccountFollower> {
    Q_OBJECT
public:
    /// To be created before the manager restores the account. All arguments must outlive this object.
    AccountFollower(TavuNet::TavuServerManager& manager, Preferences& preferences, EventManager& events);

    /// Unlocks the account if the user does not want to be asked for the PIN. At the start this happens by itself.
    Async::Task<> UnlockIfAutomaticSignInAsync(std::stop_token account);

    /// Locks the account because the user leaves it. Then only the PIN unlocks it, also after a restart.
    void LockAccount();

    /// Signs in with the password that the desktop keeps for the user, unless somebody is signed in. Another person may
    /// be using the device, so a PIN is still asked for. Failures are logged. A second call waits for the one that
    /// runs. True when this has signed somebody in.
    Async::Task<bool> SignInFromCredentialsAsync();
    /// Starts reading the stored password, which the next `SignInFromCredentialsAsync` will need.
    void LookForCredentials() { credentials_ = Credentials::GetAsync(); }

private:
    Async::Task<bool> TrySignInFromPasswordVaultCredentialsAsync();
    void OnAccountChanged(TavuNet::AccountChange change);
    void KeepPinHash();
    void StorePinHash(const QString& hash);

    TavuNet::TavuServerManager& manager_;
    Preferences& preferences_;
    std::optional<Async::Task<bool>> silentSignIn_;
    std::optional<Async::Task<std::optional<Credentials>>> credentials_;
    int signOuts_ = 0;  ///< counts sign-outs: a password that was read before one must not be used after it
};

}  // namespace Tavu
