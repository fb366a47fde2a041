#include "UsersDataSource.h"

#include <App/Pictures/Avatar.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/InnerExceptions.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <QGuiApplication>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr int avatarSize = 176;  // the largest on any page, so that all share one picture

bool IsRefusal(const std::exception& failure) {
    const auto* answer = dynamic_cast<const TavuHttpException*>(&failure);
    return answer && answer->statusCode == 401;
}

std::vector<std::shared_ptr<UserDataSource>> ReadUsers(const TavuContainer& home) {
    std::vector<std::shared_ptr<UserDataSource>> users;
    for (const auto& user : home.Children()) users.push_back(Async::Make<UserDataSource>(*user));
    return users;
}

}  // namespace

UserDataSource::UserDataSource(const TavuItem& user)
    : id(user.Get<qint64>("id")),
      title(user.Get("title")),
      isAdmin(user.GetBoolean("admin")),
      isProtected(user.GetBoolean("protected")),
      isRestricted(user.GetBoolean("restricted")),
      image_(ToAvatar(*TavuClient::FromItem(user), user.Get("thumb"), avatarSize, qGuiApp->devicePixelRatio())) {}

UserDataSource::UserDataSource(const MyTavuAccount& account)
    : id(account.id),
      title(account.title),
      isAdmin(account.isAdmin),
      isProtected(account.IsPinProtected()),
      isRestricted(account.isRestricted),
      image_(ToAvatar(account.thumb, avatarSize, qGuiApp->devicePixelRatio())) {}

UsersDataSource::UsersDataSource(TavuServerManager& manager) : manager_(manager) {
    ShowAccountAlone();
    Platform::Listen(&manager, &TavuServerManager::myTavuAccountChanged, this, [this](AccountChange change) {
        const bool isUnknown = change == AccountChange::Switched && !ActiveUser();  // the home could not be listed
        if (change == AccountChange::SignedIn || change == AccountChange::Created || isUnknown) {
            ShowAccountAlone();  // the others of the home may take a while
            return LogExceptionIfFaulted(InitializeAsync());
        }
        if (!IsSignedIn()) users_->Clear();
        emit activeUserChanged();
    });
}

Async::Task<> UsersDataSource::InitializeAsync() {
    std::vector<std::shared_ptr<UserDataSource>> users;
    bool isKnown = false;
    failure_ = nullptr;
    if (IsInHome()) {
        try {
            using enum MyTavuSession::Refresh;
            const auto container = co_await manager_.Session().GetHomeAccountsContainerAsync(IfNecessary);
            users = ReadUsers(*container);
            isKnown = true;
        } catch (const std::exception& failure) {
            failure_ = std::current_exception();
            Trace().Failed(failure_, "getting home user accounts");
            if (IsRefusal(failure)) throw;
        }
    }
    if (!isKnown || !IsSignedIn()) co_return ShowAccountAlone();
    Show(std::move(users));
}

bool UsersDataSource::ShowLastKnown() {
    const auto container = IsInHome() ? manager_.Session().LastHomeUsers() : nullptr;
    if (!container) return false;
    auto users = ReadUsers(*container);
    if (std::ranges::find(users, manager_.MyTavuAccount().id, &UserDataSource::id) == users.end()) return false;
    Show(std::move(users));
    return true;
}

bool UsersDataSource::IsServiceSilent() const { return failure_ && !IsOrComesOf<TavuHttpException>(failure_); }

void UsersDataSource::ShowAccountAlone() {
    std::vector<std::shared_ptr<UserDataSource>> users;
    if (IsSignedIn()) users.push_back(Async::Make<UserDataSource>(manager_.MyTavuAccount()));
    Show(std::move(users));
}

void UsersDataSource::Show(std::vector<std::shared_ptr<UserDataSource>> users) {
    users_->Clear();
    users_->Append(std::move(users));
    emit activeUserChanged();
}

UserDataSource* UsersDataSource::ActiveUser() const {
    for (const auto& user : *users_)
        if (user->id == manager_.MyTavuAccount().id) return user.get();
    return nullptr;
}

bool UsersDataSource::IsSignedIn() const { return manager_.MyTavuAccount().IsSignedIn(); }

bool UsersDataSource::IsInHome() const { return IsSignedIn() && manager_.MyTavuAccount().isInHome; }

}  // namespace Tavu
