#include "FormPopup.h"

#include "FailureText.h"

#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

void FormPopup::Send() {
    if (CanSend()) TavuNet::LogExceptionIfFaulted(TryAsync());
}

Async::Task<> FormPopup::TryAsync() {
    SetErrorText({});
    SetBusy(true);
    QString problem;
    try {
        co_await SendAsync();
        wasSent_ = true;
        CloseByItself();
    } catch (const std::exception&) {
        // Forms are for the account service. The one for a media server's address explains its failures itself.
        if (!TavuNet::IsOperationCanceledException(std::current_exception()))
            problem = FailureText(std::current_exception(), AccountServiceName());
    }
    SetBusy(false);
    SetErrorText(problem);
}

bool FormPopup::SetField(QString& field, const QString& text) {
    if (!SetProperty(field, text, &FormPopup::formChanged)) return false;
    SetErrorText({});
    return true;
}

void FormPopup::SetBusy(bool isBusy) {
    SetProperty(isBusy_, isBusy, &FormPopup::formChanged);
    emit canBeDismissedChanged();
}

}  // namespace Tavu
