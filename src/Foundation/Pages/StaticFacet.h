#pragma once

#include "PageFacet.h"

namespace Tavu {

/// A facet that belongs to no single page: as long as it exists, it is told when the user comes to any page or leaves
/// it, after the page's own facets. `Page` is the one that the user went to last.
class StaticFacetBase : public PageFacet {
public:
    StaticFacetBase() { all_.push_back(this); }
    ~StaticFacetBase() override { std::erase(all_, this); }

    /// In the order in which they were made.
    static std::vector<StaticFacetBase*> All() { return all_; }

    void OnNavigatedTo(NavigationMode, IPageBase& page) override { SetPage(&page); }

private:
    static inline std::vector<StaticFacetBase*> all_;
};

/// A static facet with a data source of its own, which outlives the pages that show it.
template <class T>
class StaticFacet : public StaticFacetBase {
public:
    const std::shared_ptr<T>& DataSource() const { return dataSource_; }
    virtual Async::Task<> LoadStateAsync() = 0;

protected:
    std::shared_ptr<T> dataSource_;
};

}  // namespace Tavu
