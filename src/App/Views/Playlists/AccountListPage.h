#pragma once

#include "AccountListDataSource.h"

#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <App/Pages/Facets/ProgressBarFacet.h>
#include <App/Pages/Lists/FilteringPopup.h>
#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// Base of the pages for lists of the account service.
template <std::derived_from<AccountListDataSource> T>
class AccountListPage : public SuspendResumePage<T> {
public:
    AccountListPage() {
        this->Chrome().Commands()->Add(filter_);
        this->AddStandardAppBar(StandardAppBarButton::Default);
        this->AddFacet(Async::Make<ProgressBarFacet>());
        this->AddFacet(Async::Make<BackgroundArtFacet>());
    }

protected:
    void RegisterPageScope(Async::Scope& scope) override {
        SuspendResumePage<T>::RegisterPageScope(scope);
        filter_->SetFilters(this->DataSource().Filters());
    }
    bool NeedsPrimaryServer() const override { return false; }

private:
    const std::shared_ptr<FilterCommand> filter_ = Async::Make<FilterCommand>(*this);
};

}  // namespace Tavu

#ifdef Q_MOC_RUN  // see SuspendResumePage.h
#define AccountListPage Tavu::SuspendResumePageBase, private Data
#endif
