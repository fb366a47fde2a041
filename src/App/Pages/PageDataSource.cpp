#include "PageDataSource.h"

namespace Tavu {

void PageDataSource::OnNavigatedTo(NavigationMode mode) {
    if (mode == NavigationMode::Back) SetBreadcrumbs();
    PageAndSubPageScope();
}

void PageDataSource::OnNavigatedFrom(NavigationMode mode) {
    if (mode == NavigationMode::Back) EndPageAndSubPageScope();
    pageScope_.reset();
}

Async::Scope& PageDataSource::PageScope() {
    if (!pageScope_) pageScope_.emplace(Token());
    return *pageScope_;
}

Async::Scope& PageDataSource::PageAndSubPageScope() {
    if (!pageAndSubPageScope_) RegisterPageAndSubPageScope(pageAndSubPageScope_.emplace(Token()));
    return *pageAndSubPageScope_;
}

}  // namespace Tavu
