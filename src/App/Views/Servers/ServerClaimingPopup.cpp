#include "ServerClaimingPopup.h"

#include "ServerClaiming.h"

#include <App/Popups/Dialogs.h>
#include <App/Window/InputMode.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Metrics/FeatureReports.h>
#include <Foundation/Metrics/InteractionReports.h>
#include <Foundation/Requests/Timeouts.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Account/MyTavuServerClaimingClient.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto pageName = "unclaimedServer";

void ReportChoice(const QString& action) {
    ReportClick({.action = action, .page = pageName, .mode = InputMode::LastInteraction()});
}

enum class ServerClaimingErrorDialogOutcome { Retry = 0, ConnectAnyway = 1 };

Question<ServerClaimingErrorDialogOutcome> ServerClaimingErrorDialog(std::stop_token popup) {
    using enum ServerClaimingErrorDialogOutcome;
    return {.name = "ServerClaimingErrorDialog",
            .title = Resources::GetString("ServerClaimingErrorDialog_Title"),
            .content = Resources::GetString("ServerClaimingErrorDialog_Content"),
            .commands = {{Resources::GetString("ServerClaimingErrorDialog_Button_TryAgain"), Retry},
                         {Resources::GetString("ServerClaimingErrorDialog_Button_ConnectAnyway"), ConnectAnyway}},
            .defaultOutcome = ConnectAnyway,  // a question that was never asked must not lead to another attempt
            .token = std::move(popup)};
}

}  // namespace

QString ServerClaimingPopup::TitleText() const {
    return Resources::GetString("ServerClaimingPopup_Title").arg(server_->name);
}

void ServerClaimingPopup::OnPopupOpening() { ReportPageNavigation({{"page", pageName}, {"mode", "modal"}}); }

ServerClaimingPopupOutcome ServerClaimingPopup::GetOutcome() const {
    using enum ServerClaimingPopupOutcome;
    return outcome_ == Undefined ? ConnectAnyway : outcome_;
}

void ServerClaimingPopup::ClaimServer() {
    if (!isClaimingServer_) LogExceptionIfFaulted(ClaimAsync());
}

void ServerClaimingPopup::RemindMeLater() {
    if (isClaimingServer_) return;
    ReportChoice("dismiss");
    Finish(ServerClaimingPopupOutcome::ConnectAnyway);
    PutOffClaiming(*server_);
}

Async::Task<> ServerClaimingPopup::ClaimAsync() {
    using enum ServerClaimingErrorDialogOutcome;
    do {
        ReportChoice("claim");
        SetClaiming(true);
        const bool isClaimed = co_await TryClaimAsync();
        SetClaiming(false);
        if (isClaimed) co_return Finish(ServerClaimingPopupOutcome::ClaimNow);
    } while (co_await Dialogs::AskAsync(ServerClaimingErrorDialog(Token())) == Retry);
    ReportChoice("dismiss");
    Finish(ServerClaimingPopupOutcome::ConnectAnyway);
}

Async::Task<bool> ServerClaimingPopup::TryClaimAsync() {
    auto& manager = *TavuServerManager::Current();
    const MyTavuAccount account = manager.MyTavuAccount();
    try {
        const MyTavuServerClaimingClient service(Timeouts::CreateMyTavuAccount);
        const QString claimToken = co_await service.GetServerClaimTokenAsync(
            account.accessToken, AppLifetimeStatus::Current()->CancellationToken());
        co_await service.ClaimServerAsync(server_, claimToken);
    } catch (const std::exception&) {
        Log("ServerClaimingPopupDataSource").Failed(TavuEventLevel::Warning, "while claiming server");
        ReportClaimServerFailure();
        co_return false;
    }
    // The server itself would report this only at its next test.
    manager.ChangeTogether([&] { server_->capabilities |= ConnectionCapability::IsSignedIntoMyTavu; });
    ReportClaimServer();
    if (auto* finder = IServerFinder::Current()) co_await AwaitAndIgnoreCancellation(finder->AskAccountServiceAsync());
    LogExceptionIfFaulted(ShowSimpleDialogAsync(
        Resources::GetString("ServerClaimedMessage_Title"),
        Resources::GetString("ServerClaimedMessage_Content").arg(server_->name, account.userName)));
    co_return true;
}

void ServerClaimingPopup::SetClaiming(bool isClaiming) {
    SetProperty(isClaimingServer_, isClaiming, &ServerClaimingPopup::isClaimingServerChanged);
    emit canBeDismissedChanged();
}

void ServerClaimingPopup::Finish(ServerClaimingPopupOutcome outcome) {
    outcome_ = outcome;
    Close();
}

}  // namespace Tavu
