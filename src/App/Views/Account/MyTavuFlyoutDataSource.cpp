#include "MyTavuFlyoutDataSource.h"

#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>

namespace Tavu {

using namespace TavuNet;

namespace {

const MyTavuAccount& Account() { return TavuServerManager::Current()->MyTavuAccount(); }

}  // namespace

MyTavuFlyoutDataSource::MyTavuFlyoutDataSource(RefreshAccount refreshAccount)
    : refreshAccount_(std::move(refreshAccount)) {
    connect(TavuServerManager::Current(), &TavuServerManager::myTavuAccountChanged, this,
            &MyTavuFlyoutDataSource::OnPropertiesChanged);
}

Async::Task<> MyTavuFlyoutDataSource::LoadStateAsync(NavigationParameter, std::stop_token token) {
    try {
        co_await refreshAccount_(token);
    } catch (const std::exception& failure) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        TavuTrace::Warning("[{0}] - {1} thrown from TryRefreshMyTavuAccountAsync: {2}", ClassName(),
                           GetInnerExceptionChainText(std::current_exception()), failure.what());
    }
    OnPropertiesChanged();
}

Async::Task<> MyTavuFlyoutDataSource::RefreshStateAsync(std::stop_token) {
    OnPropertiesChanged();
    co_return;
}

bool MyTavuFlyoutDataSource::IsSignedIn() const { return Account().IsSignedIn(); }

bool MyTavuFlyoutDataSource::IsInHome() const { return Account().isInHome; }

QString MyTavuFlyoutDataSource::Username() const {
    return tr("Username: %1").arg(Account().userName.isEmpty() ? Account().title : Account().userName);
}

QString MyTavuFlyoutDataSource::EmailAddress() const { return tr("Email: %1").arg(Account().emailAddress); }

bool MyTavuFlyoutDataSource::MyTavuAutomaticSignIn() const { return Preferences::Current()->MyTavuAutomaticSignIn(); }

void MyTavuFlyoutDataSource::SetMyTavuAutomaticSignIn(bool isAutomatic) {
    if (isAutomatic == MyTavuAutomaticSignIn()) return;
    Preferences::Current()->MyTavuAutomaticSignIn.Set(isAutomatic);
    OnPropertiesChanged();
}

}  // namespace Tavu
