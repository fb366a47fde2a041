#include "MyTavuFlyoutDataSource.h"

#include "HomeUserSelection.h"
#include "JoinMyTavuPopup.h"
#include "SignInMyTavuPopup.h"

#include <Foundation/Texts/HelpPages.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using TavuNet::TavuServerManager;

namespace {

const TavuNet::MyTavuAccount& Account() { return TavuServerManager::Current()->MyTavuAccount(); }

}  // namespace

MyTavuFlyoutDataSource::MyTavuFlyoutDataSource()
    : SettingsFlyoutDataSourceBase(PreferencesPageSection::MyTavu, tr("Account"), "person") {
    Preferences::Current()->MyTavuAutomaticSignIn.Follow(this, [this] { OnPropertiesChanged(); });
}

Async::Task<> MyTavuFlyoutDataSource::LoadStateAsync(NavigationParameter, std::stop_token) {
    co_await TavuServerManager::Current()->Session().TryRefreshMyTavuAccountAsync();
}

void MyTavuFlyoutDataSource::OnPropertiesChanged() {
    const auto before = std::exchange(user_, Account().IsSignedIn() ? Async::Make<UserDataSource>(Account()) : nullptr);
    SettingsFlyoutDataSourceBase::OnPropertiesChanged();
}

bool MyTavuFlyoutDataSource::IsInHome() const { return Account().isInHome; }

QString MyTavuFlyoutDataSource::Username() const {
    return tr("Username: %1").arg(Account().userName.isEmpty() ? Account().title : Account().userName);
}

QString MyTavuFlyoutDataSource::EmailAddress() const { return tr("Email: %1").arg(Account().emailAddress); }

bool MyTavuFlyoutDataSource::HasEmailAddress() const { return !Account().emailAddress.isEmpty(); }

bool MyTavuFlyoutDataSource::MyTavuAutomaticSignIn() const { return Preferences::Current()->MyTavuAutomaticSignIn(); }

void MyTavuFlyoutDataSource::SetMyTavuAutomaticSignIn(bool isAutomatic) {
    if (IsProtectedPreferenceEnabled()) Preferences::Current()->MyTavuAutomaticSignIn.Set(isAutomatic);
    OnPropertiesChanged();  // also after a refusal, to reset the switch
}

QString MyTavuFlyoutDataSource::StorePage() { return helpPages.store.toString(); }

void MyTavuFlyoutDataSource::SignIn() {
    TavuNet::LogExceptionIfFaulted(Async::Make<SignInMyTavuPopup>()->ShowAsync(Token()));
}

void MyTavuFlyoutDataSource::CreateAccount() {
    TavuNet::LogExceptionIfFaulted(Async::Make<JoinMyTavuPopup>()->ShowAsync(Token()));
}

void MyTavuFlyoutDataSource::SwitchUser() { HomeUserSelection::Current()->SwitchUser(); }

void MyTavuFlyoutDataSource::SignOut() {
    if (IsSignedIn() && IsProtectedPreferenceEnabled()) TavuServerManager::Current()->Session().SignOutMyTavu();
}

}  // namespace Tavu
