#include "JoinMyTavuPopup.h"

#include <Foundation/Metrics/FeatureReports.h>
#include <Foundation/Requests/Timeouts.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

void JoinMyTavuPopup::Join() {
    if (form_->IsJoinButtonEnabled()) LogExceptionIfFaulted(JoinAsync());
}

Async::Task<> JoinMyTavuPopup::JoinAsync() {
    form_->SetErrorText({});
    form_->SetJoining(true);
    emit canBeDismissedChanged();
    QString problem;
    try {
        co_await TavuServerManager::Current()->Session().CreateMyTavuAccountAsync(
            form_->Username().trimmed(), form_->EmailAddress().trimmed(), form_->Password(),
            Timeouts::CreateMyTavuAccount);
        ReportClientSignUp();
        outcome_ = JoinMyTavuPopupOutcome::SignedIn;
        Close();
    } catch (const std::exception& failure) {
        problem = failure.what();
    }
    form_->SetJoining(false);
    emit canBeDismissedChanged();
    form_->SetErrorText(problem);
}

}  // namespace Tavu
