#pragma once

#include "PageFacet.h"

namespace Tavu {

/// A facet of no single page: it hears of the arrivals and departures on all of them, after their own facets, for as
/// long as it lives. `Page` is the one that the user went to last.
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

/// One with data of its own, which outlives every page that shows it.
template <class T>
class StaticFacet : public StaticFacetBase {
public:
    const std::shared_ptr<T>& DataSource() const { return dataSource_; }
    virtual Async::Task<> LoadStateAsync() = 0;

protected:
    std::shared_ptr<T> dataSource_;
};

}  // namespace Tavu
