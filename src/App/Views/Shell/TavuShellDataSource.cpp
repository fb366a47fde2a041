#include "TavuShellDataSource.h"

#include <App/Views/Account/HomeUserSelection.h>
#include <App/Views/Account/SignInMyTavuPopup.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using TavuNet::TavuServerManager;

TavuShellDataSource::TavuShellDataSource()
    : manager_(*TavuServerManager::Current()),
      servers_(Async::Make<ServerChoice>(manager_)),
      users_(Async::Make<UsersDataSource>(manager_)),
      refresh_(Async::Make<ShellRefresh>(manager_, servers_, users_, menu_)) {}

bool TavuShellDataSource::ChooseUser() {
    if (!users_->IsSignedIn()) TavuNet::LogExceptionIfFaulted(Async::Make<SignInMyTavuPopup>()->ShowAsync(Token()));
    else if (users_->IsInHome()) HomeUserSelection::Current()->SwitchUser();
    else return false;
    return true;
}

}  // namespace Tavu
