#include "SplashScreenPage.h"

#include <App/Model/Account/HomeUserSelection.h>
#include <App/Popups/Dialogs.h>
#include <App/Views/Account/JoinMyTavuPopup.h>
#include <App/Views/Account/SignInMyTavuPopup.h>
#include <Foundation/Account/AccountFollower.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using namespace TavuNet;

bool SplashScreenPage::IsFirstRunDue() {
    const auto* preferences = Preferences::Current();
    return !TavuServerManager::Current()->MyTavuAccount().IsSignedIn() && preferences &&
           preferences->ShowFirstRunWizard();
}

Async::Task<> SplashScreenPage::StartAsync(std::stop_token) {
    const auto& account = TavuServerManager::Current()->MyTavuAccount();
    const bool wasSignedIn = account.IsSignedIn();
    if (!wasSignedIn) {
        SetProperty(isBusy_, true, &SplashScreenPage::isBusyChanged);
        co_await AccountFollower::Current()->SignInFromCredentialsAsync().Ended();
        SetProperty(isBusy_, false, &SplashScreenPage::isBusyChanged);
    }
    if (account.IsSignedIn() && (account.isLocked || !wasSignedIn)) {
        const bool isChosen = co_await HomeUserSelection::Current()->SelectHomeUserAccountAsync(
            HomeUserSelection::Initiative::Application);
        if (!isChosen && account.IsSignedIn()) co_return;
    }
    if (SetProperty(isFirstRun_, IsFirstRunDue(), &SplashScreenPage::isFirstRunChanged))
        TavuTrace::Debug("[{0}] - State changed to {1}", ClassName(), isFirstRun_ ? "SignIn" : "Loading");
    if (!isFirstRun_) Close();
}

// The first run.

void SplashScreenPage::SignIn() { LogExceptionIfFaulted(ShowSignInPopupAsync(PageScope().Token())); }

void SplashScreenPage::CreateAccount() { LogExceptionIfFaulted(ShowJoinPopupAsync(PageScope().Token())); }

void SplashScreenPage::Skip() { LogExceptionIfFaulted(ShowSkipPopupAsync(PageScope().Token())); }

Async::Task<> SplashScreenPage::ShowSignInPopupAsync(std::stop_token visit) {
    if (co_await Async::Make<SignInMyTavuPopup>()->ShowAsync(visit) == SignInMyTavuPopupOutcome::SignedIn)
        EndFirstRun();
}

Async::Task<> SplashScreenPage::ShowJoinPopupAsync(std::stop_token visit) {
    if (co_await Async::Make<JoinMyTavuPopup>()->ShowAsync(visit) == JoinMyTavuPopupOutcome::SignedIn) EndFirstRun();
}

Async::Task<> SplashScreenPage::ShowSkipPopupAsync(std::stop_token visit) {
    using enum SkipMyTavuPopupOutcome;
    const Question<SkipMyTavuPopupOutcome> question{
        .name = "SkipMyTavuPopup",
        .title = tr("Go on without an account?"),
        .content = tr("Tavu finds the servers in your network. Away from home, and for what others share with you, it "
                      "needs an account. You can sign in at any time."),
        .commands = {{tr("Cancel"), Cancel}, {tr("Go on"), SkipMyTavuPopupOutcome::Skip}},
        .defaultOutcome = Cancel,
        .meaning = visit,
    };
    if (co_await Dialogs::AskAsync(question) == SkipMyTavuPopupOutcome::Skip) EndFirstRun();
}

void SplashScreenPage::EndFirstRun() {
    Preferences::Current()->ShowFirstRunWizard.Set(false);
    Close();
}

}  // namespace Tavu
