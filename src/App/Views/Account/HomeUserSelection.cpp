#include "HomeUserSelection.h"

#include <App/Pages/Navigation/PageFrame.h>
#include <App/Popups/Dialogs.h>
#include <Core/Application/AppCore.h>
#include <Foundation/Account/AccountFollower.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// Leaves the pages and dialogs of the former user, so that the next one cannot go back to them.
void LeavePages() {
    Dialogs::Current()->CloseAll();
    const auto* page = dynamic_cast<PageBase*>(PageNavigation::Current());
    PageFrame* frame = page ? page->Frame() : nullptr;
    if (!frame) return;
    frame->BeginAnew();
    frame->CurrentPage()->FocusSelectedItem();  // instead of the button that the former user has pressed
}

}  // namespace

Async::Task<bool> HomeUserSelection::SelectHomeUserAccountAsync(Initiative initiative) {
    const auto& account = TavuServerManager::Current()->MyTavuAccount();
    if (!account.IsSignedIn() || !(account.isInHome || account.isLocked)) co_return true;
    const qint64 userId = account.id;

    // Popups and dialogs over the page also show something of the user's.
    PopupHost::Current()->CloseAll();
    Dialogs::Current()->CloseAll();
    const auto popup = popup_ = Async::Make<SwitchHomeUserAccountPopup>(initiative);
    auto* core = AppCore::Current();
    AppCore::UserWait wait = core ? core->WaitForUser() : nullptr;
    const auto outcome = co_await popup->ShowAsync(Token());
    wait.reset();
    if (popup_ == popup) popup_.reset();

    if (outcome == SwitchHomeUserAccountPopupOutcome::Switched) {
        if (account.id != userId) LeavePages();
        co_return true;
    }
    core = AppCore::Current();
    if (!outcome || !account.IsSignedIn() || !core || core->IsSuspending()) co_return false;
    Log("AppCore").Info("Switch account dialog exited with '{0}' code. Closing app", EnumName(*outcome));
    LogExceptionIfFaulted(core->ExitAsync(SuspensionReason::WindowClosed));
    co_return false;
}

void HomeUserSelection::SwitchUser() {
    AccountFollower::Current()->LockAccount();
    LogExceptionIfFaulted(SelectHomeUserAccountAsync(Initiative::User));
}

}  // namespace Tavu
