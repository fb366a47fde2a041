#include "DisplayActiveScope.h"

#include <Foundation/Texts/Resources.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/TavuTrace.h>
#include <Platform/Desktop/ScreenSaver.h>

namespace Tavu {

namespace {

Async::Task<> KeepDisplayOnAsync(Async::Task<> end) {
    using TavuNet::TavuTrace;
    TavuTrace::Info("[{0}] - Keeping display on", "DisplayActiveScope");
    try {
        co_await Platform::KeepDisplayOnAsync(Resources::GetString("KeepDisplayOnReason"), end);
        TavuTrace::Info("[{0}] - Allowing display to turn off", "DisplayActiveScope");
    } catch (const std::exception& failure) {
        TavuTrace::Error("[{0}] - {1} keeping display on: {2}", "DisplayActiveScope",
                         TavuNet::GetInnerExceptionChainText(std::current_exception()), failure.what());
    }
}

}  // namespace

DisplayActiveScope::DisplayActiveScope() {
    static std::mutex mutex;
    static std::weak_ptr<void> shared;
    std::scoped_lock lock(mutex);
    request_ = shared.lock();
    if (request_.use_count() > 0) return;

    auto [request, over] = Async::Defer();
    request_ = std::move(request);
    shared = request_;
    Async::Home::Main().Post([over] { static_cast<void>(KeepDisplayOnAsync(over)); });
}

}  // namespace Tavu
