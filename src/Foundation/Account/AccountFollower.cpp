#include "AccountFollower.h"

#include <Foundation/Requests/Timeouts.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using TavuNet::AccountChange;
using TavuNet::TavuServerManager;

AccountFollower::AccountFollower(TavuServerManager& manager, Preferences& preferences, EventManager& events)
    : manager_(manager), preferences_(preferences) {
    Platform::Listen(&manager, &TavuServerManager::myTavuAccountChanged, this, &AccountFollower::OnAccountChanged);
    // Only when a user turns the switch: its value also changes when another user comes.
    Platform::Listen(&events, &EventManager::preferenceSet, this, [this](const QString& name, const QVariant&) {
        if (name == preferences_.MyTavuAutomaticSignIn.key) KeepPinHash();
    });
}

void AccountFollower::OnAccountChanged(AccountChange change) {
    const auto& account = manager_.MyTavuAccount();
    if (change == AccountChange::SignedOut) StorePinHash({});  // before the preferences are no longer the user's
    preferences_.SetAccount(account);
    if (change == AccountChange::Restored && account.IsSignedIn())
        TavuNet::LogExceptionIfFaulted(UnlockIfAutomaticSignInAsync(manager_.AccountToken()));
    if (change == AccountChange::SignedOut) {
        ++signOuts_;
        credentials_.reset();
    }
    if (change == AccountChange::Restored || !account.IsSignedIn() || account.isLocked) return;
    // The account may have a new access token, which the hash depends on. After `LockAccount`, a background program can
    // still update the account, but only the PIN brings the hash back.
    const bool isKept = change != AccountChange::Updated || !preferences_.MyTavuAutomaticSignInPinHash().isEmpty();
    if (isKept && preferences_.MyTavuAutomaticSignIn()) KeepPinHash();
}

Async::Task<> AccountFollower::UnlockIfAutomaticSignInAsync(std::stop_token) {
    if (!preferences_.MyTavuAutomaticSignIn()) co_return;
    co_await preferences_.InitializeAsync();
    manager_.TryUnlockMyTavuAccountWithPinHash(preferences_.MyTavuAutomaticSignInPinHash());
}

void AccountFollower::LockAccount() {
    if (manager_.MyTavuAccount().IsPinProtected()) StorePinHash({});  // kept again once somebody has entered the PIN
    manager_.LockMyTavuAccount();
}

Async::Task<bool> AccountFollower::SignInFromCredentialsAsync() {
    if (!silentSignIn_ || silentSignIn_->IsDone()) silentSignIn_ = TrySignInFromPasswordVaultCredentialsAsync();
    return *silentSignIn_;
}

Async::Task<bool> AccountFollower::TrySignInFromPasswordVaultCredentialsAsync() {
    const int signOuts = signOuts_;
    if (!credentials_) LookForCredentials();
    const auto credentials = co_await *std::exchange(credentials_, {});
    if (!credentials) {
        TavuNet::Log("AccountFollower").Debug("No PasswordVault credentials found");
        co_return false;
    }
    // Meanwhile the user may have signed in, may be signing in, or may have signed out.
    if (signOuts != signOuts_ || manager_.MyTavuAccount().IsSignedIn() || manager_.Session().IsChoosing())
        co_return false;
    try {
        co_await manager_.Session().SignInMyTavuAsync(credentials->userName, credentials->password,
                                                      TavuNet::MyTavuSession::PinLock::Closed,
                                                      Timeouts::SignInMyTavuAccount);
    } catch (const std::exception&) {
        const auto exception = std::current_exception();
        if (TavuNet::IsOperationCanceledException(exception)) throw;
        TavuNet::Log("AccountFollower")
            .Failed(exception, "signing into Tavu account using PasswordVault credentials {0}", credentials->userName);
        co_return false;
    }
    co_await UnlockIfAutomaticSignInAsync(manager_.AccountToken());
    co_return true;
}

/// Stores the hash of the PIN, which unlocks this user's account at the next start, or removes it.
void AccountFollower::KeepPinHash() {
    StorePinHash(preferences_.MyTavuAutomaticSignIn() ? manager_.MyTavuAccount().pinHash : QString());
}

void AccountFollower::StorePinHash(const QString& hash) {
    TavuNet::LogExceptionIfFaulted(preferences_.MyTavuAutomaticSignInPinHash.SetAsync(hash));
}

}  // namespace Tavu
