#include "DisplayActiveScope.h"

#include <Foundation/Texts/Resources.h>
#include <Net/Tracing/Log.h>
#include <Platform/Desktop/ScreenSaver.h>

namespace Tavu {

namespace {

Async::Task<> KeepDisplayOnAsync(Async::Task<> end) {
    using TavuNet::TavuTrace;
    TavuNet::Log("DisplayActiveScope").Info("Keeping display on");
    try {
        co_await Platform::KeepDisplayOnAsync(Resources::GetString("KeepDisplayOnReason"), end);
        TavuNet::Log("DisplayActiveScope").Info("Allowing display to turn off");
    } catch (const std::exception&) {
        TavuNet::Log("DisplayActiveScope").Failed("keeping display on");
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
