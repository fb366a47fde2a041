#include "ModalDialog.h"

#include <App/Window/InputMode.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using TavuNet::CrashReportHelper, TavuNet::TavuEventLevel;

namespace {

/// Logs it in the name of the page below the popup: "[MainPage] - ViewTypePopup popup opened".
void LogOverPage(const BindableBase& popup, const char* what) {
    if (const auto* page = dynamic_cast<const BindableBase*>(PageNavigation::Current()))
        page->Trace().Crumb("{0} popup {1}", popup.ClassName(), what);
}

}  // namespace

void ModalDialogBase::Close() {
    isOpen_ = false;
    closing_.Set();  // `ShowUntilClosedAsync` goes on in a later event
}

void ModalDialogBase::CloseByItself() {
    if (auto* input = InputMode::Current(); input && isOpen_) input->TakeLateKey();
    Close();
}

bool ModalDialogBase::OnBackPress() {
    if (!CanBeDismissed()) return false;
    Close();
    return true;
}

Async::Task<bool> ModalDialogBase::ShowUntilClosedAsync(std::stop_token visit) {
    PopupHost* host = PopupHost::Current();
    if (!host || visit.stop_requested()) co_return false;
    if (host->Cover() && Sizing() != SizingMode::ForceFullscreen) co_return false;  // its page is hidden
    const std::stop_callback leave(visit, [this] { Close(); });
    const std::stop_callback end(host->Token(), [this] { Close(); });

    OnPopupOpening();
    isOpen_ = true;
    host->popups_->Append(std::shared_ptr<ModalDialogBase>(KeepAlive(), this));
    emit host->changed();
    LogOverPage(*this, "opened");
    Trace().Crumb(TavuEventLevel::Debug, "Popup opening");
    emit opened();
    if (auto* events = EventManager::Current()) emit events->userAsked();

    co_await closing_.Awaited().Ended();
    isOpen_ = false;
    Trace().Crumb(TavuEventLevel::Debug, "Popup closed with {0} outcome", OutcomeName());
    LogOverPage(*this, "closed");
    emit closed();  // gives the focus back to the page before anything else takes it
    if (auto* present = PopupHost::Current()) emit present->changed();
    co_return true;
}

void PopupHost::Remove(ModalDialogBase* closed, QObject* view) {
    for (const auto& popup : *popups_)
        if (popup.get() == closed) connect(view, &QObject::destroyed, [popup] {});  // keeps the popup alive until then
    popups_->RemoveAll([closed](const auto& popup) { return &popup == closed; });
}

bool PopupHost::IsPopupOpen() const {
    return std::ranges::any_of(*popups_, [](const auto& popup) {
        return popup->IsOpen() && popup->Sizing() != ModalDialogBase::SizingMode::BesideThePage;
    });
}

ModalDialogBase* PopupHost::Cover() const {
    const auto covers = [](const auto& popup) {
        return popup->IsOpen() && popup->Sizing() == ModalDialogBase::SizingMode::ForceFullscreen;
    };
    const auto found = std::ranges::find_if(*popups_, covers);
    return found == popups_->end() ? nullptr : found->get();
}

void PopupHost::CloseAll() {
    for (const auto& popup : *popups_) popup->Close();  // each leaves the list in a later event
}

}  // namespace Tavu
