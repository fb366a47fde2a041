#pragma once

#include <Foundation/Pages/NavigateByItem.h>

namespace Tavu {

/// A fake of the current page, for a process without a window. It records what is opened.
class ShownPage : public IPageBase, public Async::Object {
public:
    bool IsInPage() const override { return true; }
    LayoutAwareState LayoutState() const override { return LayoutAwareState::None; }
    QObject* UntypedDataSource() const override { return nullptr; }
    std::optional<NavigationPage> Kind() const override { return NavigationPage::Home; }
    std::vector<std::shared_ptr<PageFacet>> Facets() const override { return {}; }
    Async::Task<bool> NavigateSafelyAsync(NavigationPage page, NavigationParameter parameter) override {
        opened = {page, GetItem(parameter)};
        co_return true;
    }
    void GoBack() override {}
    Async::Scope& PageScope() override { return scope; }

    Async::Scope scope{{}};
    std::pair<std::optional<NavigationPage>, std::shared_ptr<TavuNet::TavuItem>> opened;
};

}  // namespace Tavu
