#include "BindableBase.h"

#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>

#include <QJSEngine>

namespace Tavu {

BindableBase::BindableBase() { QJSEngine::setObjectOwnership(this, QJSEngine::CppOwnership); }

QLatin1StringView BindableBase::ClassName() const {
    const QLatin1StringView name(metaObject()->className());
    return name.sliced(name.lastIndexOf(':') + 1);
}

Async::Task<> BindableBase::LoadStateAsync(NavigationParameter, std::stop_token) { co_return; }

Async::Task<> BindableBase::RefreshStateAsync(std::stop_token) { co_return; }

Async::Task<> BindableBase::TryRefreshStateAsync(std::stop_token token) {
    try {
        co_await RefreshStateAsync(token);
    } catch (const std::exception&) {
        if (TavuNet::IsOperationCanceledException(std::current_exception())) co_return;
        Trace().Failed("refreshing page state");
    }
}

}  // namespace Tavu
