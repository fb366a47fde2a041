#include "GenericProgressPopup.h"

#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

GenericProgressPopup::GenericProgressPopup(QString title, Work work)
    : title_(std::move(title)), work_(std::move(work)) {
    connect(this, &ModalDialogBase::opened, this, [this] { static_cast<void>(RunAsync()); });
}

Async::Task<> GenericProgressPopup::RunAsync() {
    try {
        outcome_ = co_await work_();
    } catch (const std::exception& failure) {
        TavuNet::TavuTrace::Warning("[{0}] - {1} executing task: {2}", "GenericProgressPopup",
                                    TavuNet::GetInnerExceptionChainText(std::current_exception()), failure.what());
    }
    Close();
}

}  // namespace Tavu
