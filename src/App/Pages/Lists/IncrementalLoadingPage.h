#pragma once

#include "IncrementalLoadingDataSource.h"

#include <App/Pages/Facets/ProgressBarFacet.h>
#include <App/Pages/SuspendResumePage.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>
#include <QScopedValueRollback>

namespace Tavu {

/// A page with lists that load more items while the user scrolls. When that fails, the user is asked whether to try
/// again.
template <std::derived_from<IncrementalLoadingDataSource> T>
class IncrementalLoadingPage : public SuspendResumePage<T> {
public:
    IncrementalLoadingPage() { this->AddFacet(Async::Make<ProgressBarFacet>()); }

    void OnLoadedStateOutOfBandError(std::exception_ptr error) override {
        SuspendResumePage<T>::OnLoadedStateOutOfBandError(error);
        TavuNet::LogExceptionIfFaulted(RecoverAsync(error, this->PageScope().Token()));
    }

private:
    Async::Task<> RecoverAsync(std::exception_ptr error, std::stop_token visit) {
        auto goOnLater = qScopeGuard([this] { this->DataSource().GoOnLater(); });  // also when the user leaves the page
        if (isRepeating_ || !co_await this->IsThereAsync(error)) {
            if (!co_await this->AskToRetryAsync(this->tr("Error downloading data from server"), error)) co_return;
            co_await this->CanRetryAsync(error);
        }
        goOnLater.dismiss();
        const QScopedValueRollback repeating(isRepeating_, true);
        co_await this->DataSource().RetryLastIncrementalLoad(visit);
    }

    bool isRepeating_ = false;
};

}  // namespace Tavu

#ifdef Q_MOC_RUN  // see SuspendResumePage.h
#define IncrementalLoadingPage Tavu::SuspendResumePageBase, private Data
#endif
