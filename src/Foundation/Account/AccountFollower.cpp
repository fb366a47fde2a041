#include "AccountFollower.h"

#include <Net/Tracing/ExceptionText.h>

namespace Tavu {

using TavuNet::AccountChange;
using TavuNet::TavuServerManager;

AccountFollower::AccountFollower(TavuServerManager& manager, Preferences& preferences, EventManager& events)
    : manager_(manager), preferences_(preferences), events_(events) {
    connect(&manager, &TavuServerManager::myTavuAccountChanged, this, &AccountFollower::OnAccountChanged);
    connect(&manager, &TavuServerManager::myTavuUnauthorizedError, &events, &EventManager::myTavuUnauthorizedError);
    connect(&events, &EventManager::preferenceChanged, this, [this](const QString& name) {
        if (name == preferences_.MyTavuAutomaticSignIn.key) KeepPinHash();
    });
}

void AccountFollower::OnAccountChanged(AccountChange change) {
    preferences_.SetAccount(manager_.MyTavuAccount());
    if (IsAnotherUser(change) || change == AccountChange::Updated) emit events_.myTavuAccountChanged();
    switch (change) {
        case AccountChange::Restored:
            if (!manager_.MyTavuAccount().IsSignedIn()) break;
            emit events_.myTavuSignIn(false);
            TavuNet::LogExceptionIfFaulted(UnlockIfAutomaticSignInAsync(manager_.AccountToken()));
            break;
        case AccountChange::SignedIn:
        case AccountChange::Created: emit events_.myTavuSignIn(true); break;
        case AccountChange::SignedOut: emit events_.myTavuSignOut(); break;
        case AccountChange::Switched:
            if (preferences_.MyTavuAutomaticSignIn()) KeepPinHash();
            emit events_.myTavuAccountSwitched();
            break;
        case AccountChange::Unlocked: emit events_.myTavuAccountUnlocked(); break;
        case AccountChange::Updated:
        case AccountChange::Locked: break;
    }
}

Async::Task<> AccountFollower::UnlockIfAutomaticSignInAsync(std::stop_token) {
    if (!preferences_.MyTavuAutomaticSignIn()) co_return;
    co_await preferences_.InitializeAsync();
    manager_.TryUnlockMyTavuAccountWithPinHash(preferences_.MyTavuAutomaticSignInPinHash());
}

/// What opens the account at the next start.
void AccountFollower::KeepPinHash() {
    const QString hash = preferences_.MyTavuAutomaticSignIn() ? manager_.MyTavuAccount().pinHash : QString();
    TavuNet::LogExceptionIfFaulted(preferences_.MyTavuAutomaticSignInPinHash.SetAsync(hash));
}

}  // namespace Tavu
