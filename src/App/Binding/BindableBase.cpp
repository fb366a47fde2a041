#include "BindableBase.h"

#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/TavuTrace.h>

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
    } catch (const std::exception& failure) {
        if (TavuNet::IsOperationCanceledException(std::current_exception())) co_return;
        TavuNet::TavuTrace::Error("[{0}] - {1} refreshing page state: {2}", ClassName(),
                                  TavuNet::GetInnerExceptionChainText(std::current_exception()), failure.what());
    }
}

}  // namespace Tavu
