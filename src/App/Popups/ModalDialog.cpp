#include "ModalDialog.h"

#include <Net/Tracing/CrashReportHelper.h>

namespace Tavu {

using TavuNet::CrashReportHelper, TavuNet::TavuEventLevel;

bool ModalDialogBase::OnBackPress() {
    if (!CanBeDismissed()) return false;
    Close();
    return true;
}

Async::Task<> ModalDialogBase::ShowUntilClosedAsync(std::stop_token visit) {
    PopupHost* host = PopupHost::Current();
    if (!host || visit.stop_requested()) co_return;
    if (host->Cover() && Sizing() != SizingMode::ForceFullscreen) co_return;  // the page that it is about is hidden
    const std::stop_callback leave(visit, [this] { Close(); });
    const std::stop_callback end(host->Token(), [this] { Close(); });

    const auto popups = host->popups_;
    isOpen_ = true;
    popups->Append(std::shared_ptr<ModalDialogBase>(KeepAlive(), this));
    emit host->changed();
    CrashReportHelper::LeaveBreadCrumb(TavuEventLevel::Debug, "[{0}] - Popup opening", ClassName());
    emit opened();

    co_await closing_.Awaited().Ended();
    isOpen_ = false;
    for (int row = popups->Count() - 1; row >= 0; --row)
        if ((*popups)[row].get() == this) popups->Remove(row);
    if (auto* present = PopupHost::Current()) emit present->changed();
    CrashReportHelper::LeaveBreadCrumb(TavuEventLevel::Debug, "[{0}] - Popup closed with {1} outcome", ClassName(),
                                       OutcomeName());
    emit closed();
}

ModalDialogBase* PopupHost::Cover() const {
    const auto covers = [](const auto& popup) {
        return popup->Sizing() == ModalDialogBase::SizingMode::ForceFullscreen;
    };
    const auto found = std::ranges::find_if(*popups_, covers);
    return found == popups_->end() ? nullptr : found->get();
}

void PopupHost::CloseAll() {
    for (const auto& popup : *popups_) popup->Close();  // each goes in an event of its own
}

}  // namespace Tavu
