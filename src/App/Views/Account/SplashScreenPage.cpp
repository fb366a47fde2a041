#include "SplashScreenPage.h"

#include "HomeUserSelection.h"
#include "SigningIn.h"

#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <App/Popups/ModelessMessage.h>
#include <App/Views/Account/JoinMyTavuPopup.h>
#include <App/Views/Account/SignInMyTavuPopup.h>
#include <Core/Application/AppCore.h>
#include <Core/Application/ShareOperation.h>
#include <Foundation/Account/AccountFollower.h>
#include <Foundation/Metrics/InteractionReports.h>
#include <Foundation/Requests/Timeouts.h>
#include <Net/Account/MyTavuQueueClient.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

bool SplashScreenPage::IsFirstRunDue() {
    return SigningIn::IsPossible() && !TavuServerManager::Current()->MyTavuAccount().IsSignedIn() &&
           Preferences::Current()->ShowFirstRunWizard();
}

MetricsRecord SplashScreenPage::GetMetricsPageProperties() const {
    return {{"page", isFirstRun_ ? "welcome" : "splash"}, {"firstRun", isFirstRun_}};
}

void SplashScreenPage::OnPageActivated() {
    PageBase::OnPageActivated();
    if (!isFirstRun_) ReportPageNavigation();  // the first run was reported when it began
}

Async::Task<> SplashScreenPage::StartAsync(std::stop_token run) {
    Trace().Debug("Splash screen dismissed");
    SetFirstRun(false);
    const auto& account = TavuServerManager::Current()->MyTavuAccount();
    const bool wasSignedIn = account.IsSignedIn();
    if (!wasSignedIn) {
        const ProgressBarScope busy(this);
        co_await AccountFollower::Current()->SignInFromCredentialsAsync().Ended();
    }
    Async::ThrowIfCanceled(run);
    if (share_ && !co_await MayShareAsync()) co_return Close();
    if (account.IsSignedIn() && (account.isLocked || !wasSignedIn)) {
        const bool isChosen = co_await HomeUserSelection::Current()->SelectHomeUserAccountAsync(
            HomeUserSelection::Initiative::Application);
        if (!isChosen && account.IsSignedIn()) {
            // The application ends by itself then, or asks again after its suspension. A process for a shared link does
            // neither.
            if (share_) Close();
            co_return;
        }
    }
    if (share_ && account.IsSignedIn() && !co_await AddToQueueAsync(run)) co_return;
    SetFirstRun(share_ ? !account.IsSignedIn() : IsFirstRunDue());
    if (!isFirstRun_) Close();
}

void SplashScreenPage::SetFirstRun(bool isFirstRun) {
    if (!SetProperty(isFirstRun_, isFirstRun, &SplashScreenPage::isFirstRunChanged)) return;
    Trace().Debug("State changed to {0}", isFirstRun_ ? "SignIn" : "Loading");
    if (isFirstRun_) Tavu::ReportPageNavigation({{"page", "welcome"}});
    userWait_ = isFirstRun_ && AppCore::Current() ? AppCore::Current()->WaitForUser() : nullptr;
}

void SplashScreenPage::Close() {
    Trace().Debug("Closing extended splash screen");
    userWait_.reset();
    emit closed();
}

// A shared link.

void SplashScreenPage::SetShareOperation(ShareOperation& share) {
    share_ = &share;
    emit activityChanged();
}

bool SplashScreenPage::IsShared() const { return share_ && share_->ExitStatus() == EXIT_SUCCESS; }

/// False after telling the user why the link cannot be added.
Async::Task<bool> SplashScreenPage::MayShareAsync() {
    const auto& account = TavuServerManager::Current()->MyTavuAccount();
    const bool isAllowed = !account.IsSignedIn() || !(account.isLocked || account.isRestricted);
    if (SigningIn::IsPossible() && isAllowed) co_return true;
    const QString reason =
        !SigningIn::IsPossible() ? tr("This needs an account, but no account service is set up for this installation.")
        : account.isLocked
            ? tr("The Tavu app must be running and unlocked in order to add videos to the watch later queue.")
            : tr("Please sign in on the Tavu app with a full user account before sharing.");
    share_->ReportError(reason);
    co_await ShowNoticeAsync(tr("Share"), reason);
    co_return false;
}

/// False when the page has to stay open to show a failure.
Async::Task<bool> SplashScreenPage::AddToQueueAsync(std::stop_token run) {
    if (share_->WebLink().isEmpty()) {
        share_->ReportError("A URL was not provided");
        co_return true;
    }
    std::optional<ProgressBarScope> busy(this);
    SetActivity(tr("Looking for videos to watch later…"), false);
    try {
        const QString accessToken = TavuServerManager::Current()->MyTavuAccount().accessToken;
        co_await MyTavuQueueClient(Timeouts::QueueMyTavuItem).QueueAsync(share_->WebLink(), accessToken, run);
        busy.reset();
        share_->ReportCompleted();
        SetActivity(tr("Added to Watch Later"), false);
        co_await Async::Clock::Current().DelayAsync(ModelessMessageDuration::Short, run);  // to be read
    } catch (const std::exception& failure) {
        const auto exception = std::current_exception();
        if (IsOperationCanceledException(exception)) throw;
        Trace().Failed(exception, TavuEventLevel::Warning, "Queueing url");
        share_->ReportError(failure.what());
        SetActivity(FailureText(exception, AccountServiceName()), true);
    }
    co_return !activityFailed_;
}

void SplashScreenPage::SetActivity(const QString& text, bool hasFailed) {
    activityText_ = text;
    activityFailed_ = hasFailed;
    emit activityChanged();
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
        .title = tr("Continue without an account?"),
        .content = tr("Tavu finds servers on your home network. To connect from elsewhere, or to servers that friends "
                      "share with you, you need an account. You can sign in at any time."),
        .commands = {{tr("Cancel"), Cancel}, {tr("Continue"), SkipMyTavuPopupOutcome::Skip}},
        .defaultOutcome = Cancel,
        .token = visit,
    };
    if (co_await Dialogs::AskAsync(question) == SkipMyTavuPopupOutcome::Skip) EndFirstRun();
}

void SplashScreenPage::EndFirstRun() {
    if (share_) return LogExceptionIfFaulted(StartAsync());
    Preferences::Current()->ShowFirstRunWizard.Set(false);
    Close();
}

}  // namespace Tavu
