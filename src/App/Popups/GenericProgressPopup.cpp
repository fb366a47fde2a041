#include "GenericProgressPopup.h"

#include <Net/Tracing/Log.h>

namespace Tavu {

GenericProgressPopup::GenericProgressPopup(QString title, Work work)
    : title_(std::move(title)), work_(std::move(work)) {
    connect(this, &ModalDialogBase::opened, this, [this] { static_cast<void>(RunAsync()); });
}

Async::Task<> GenericProgressPopup::RunAsync() {
    try {
        outcome_ = co_await work_();
    } catch (const std::exception&) {
        TavuNet::Log("GenericProgressPopup").Failed(TavuNet::TavuEventLevel::Warning, "executing task");
    }
    CloseByItself();
}

}  // namespace Tavu
