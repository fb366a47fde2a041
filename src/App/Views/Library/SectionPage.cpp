#include "SectionPage.h"

#include <App/Model/Shell/TavuShellDataSource.h>
#include <App/Pages/NavigateByItem.h>

namespace Tavu {

Async::Task<> SectionPageDataSource::LoadStateAsync(NavigationParameter section, std::stop_token token) {
    if (const auto item = GetItem(section)) {
        section_ = item;
        address_ = item->Address() + "/all";
        SetClient(TavuNet::TavuClient::FromItem(*item));
        SetBreadcrumbs();
    }
    return SimpleIncrementalLoadingPageDataSource::LoadStateAsync(section, token);
}

void SectionPageDataSource::SetBreadcrumbs() {
    auto* shell = TavuShellDataSource::Current();
    if (shell && section_) {
        shell->ShowTrail({NavigationItem(section_->GetTitle(), section_)});
        shell->Menu().CurrentPageChanged({}, section_);
    }
}

void SectionPage::Open(BindableBase* tile) {
    if (const auto* shown = dynamic_cast<ITavuItemDataSource*>(tile))
        TavuNet::LogExceptionIfFaulted(NavigateByItemAsync(*this, shown->Item(), shown->Item()));
}

}  // namespace Tavu
