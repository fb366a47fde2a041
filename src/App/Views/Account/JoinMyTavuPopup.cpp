#include "JoinMyTavuPopup.h"

#include <Foundation/Metrics/FeatureReports.h>
#include <Foundation/Requests/Timeouts.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/TavuServerManager.h>

namespace Tavu {

void JoinMyTavuPopup::SetPassword(const QString& password) {
    if (SetField(password_, password)) CheckPasswordsMatch();
}

void JoinMyTavuPopup::CheckPasswordsMatch() {
    ShowWhetherPasswordsMatch(password_.isEmpty() || password2_.isEmpty() || password_ == password2_);
}

void JoinMyTavuPopup::SetPassword2(const QString& password) {
    // An incomplete password is no error while it is being typed.
    if (SetField(password2_, password))
        ShowWhetherPasswordsMatch(password_.isEmpty() || password_.startsWith(password2_));
}

bool JoinMyTavuPopup::IsComplete() const {
    return !username_.trimmed().isEmpty() && !emailAddress_.trimmed().isEmpty() && !password_.isEmpty() &&
           password_ == password2_;
}

Async::Task<> JoinMyTavuPopup::SendAsync() {
    co_await TavuNet::TavuServerManager::Current()->Session().CreateMyTavuAccountAsync(
        username_.trimmed(), emailAddress_.trimmed(), password_, Timeouts::CreateMyTavuAccount);
    ReportClientSignUp();
}

}  // namespace Tavu
