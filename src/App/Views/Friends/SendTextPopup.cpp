#include "SendTextPopup.h"

#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

void SendTextPopup::SetText(const QString& text) {
    text_ = text;
    Show(isSending_, {});
}

void SendTextPopup::Send() {
    if (IsSendButtonEnabled()) TavuNet::LogExceptionIfFaulted(TrySendAsync());
}

Async::Task<> SendTextPopup::TrySendAsync() {
    Show(true, {});
    QString failure;
    try {
        co_await SendAsync(text_);
        outcome_ = SendTextPopupOutcome::Sent;
        Close();
    } catch (const std::exception& exception) {
        failure = exception.what();
    }
    Show(false, failure);
}

void SendTextPopup::Show(bool isSending, const QString& errorText) {
    isSending_ = isSending;
    errorText_ = errorText;
    emit formChanged();
    emit canBeDismissedChanged();
}

}  // namespace Tavu
