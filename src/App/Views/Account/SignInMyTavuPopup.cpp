#include "SignInMyTavuPopup.h"

#include <Foundation/Account/Credentials.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Requests/Timeouts.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

void SignInMyTavuPopup::SetText(QString& stored, const QString& text) {
    SetProperty(errorText_, {}, &SignInMyTavuPopup::errorTextChanged);
    SetProperty(stored, text, &SignInMyTavuPopup::formChanged);
}

void SignInMyTavuPopup::SignIn() {
    if (IsSignInButtonEnabled()) LogExceptionIfFaulted(SignInAsync());
}

Async::Task<> SignInMyTavuPopup::SignInAsync() {
    SetProperty(errorText_, {}, &SignInMyTavuPopup::errorTextChanged);
    SetSigningIn(true);
    QString problem;
    auto& manager = *TavuServerManager::Current();
    const QString username = username_.trimmed(), password = password_;
    try {
        if (manager.MyTavuAccount().IsSignedIn()) manager.Session().SignOutMyTavu();
        // An answer that comes after the machine has slept would open the account to whoever woke it.
        co_await manager.Session().SignInMyTavuAsync(username, password, MyTavuSession::PinLock::Open,
                                                     Timeouts::SignInMyTavuAccount,
                                                     AppLifetimeStatus::Current()->CancellationToken());
        LogExceptionIfFaulted(Credentials::AddAsync(username, password));  // signing in does not depend on it
        outcome_ = SignInMyTavuPopupOutcome::SignedIn;
        Close();
    } catch (const std::exception& failure) {
        if (!IsOperationCanceledException(std::current_exception())) problem = failure.what();
    }
    SetSigningIn(false);
    SetProperty(errorText_, problem, &SignInMyTavuPopup::errorTextChanged);
}

void SignInMyTavuPopup::SetSigningIn(bool isSigningIn) {
    SetProperty(isSigningIn_, isSigningIn, &SignInMyTavuPopup::formChanged);
    emit canBeDismissedChanged();
}

}  // namespace Tavu
