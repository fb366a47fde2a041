#pragma once

#include <Net/Model/TavuItem.h>

namespace Tavu {

/// Interface of everything that shows an item: a tile, a row, a page. Through it the focused item can be played, queued
/// or found again, whatever kind of object shows it.
class ITavuItemDataSource {
public:
    virtual ~ITavuItemDataSource() = default;

    /// Null for a placeholder whose item was not fetched yet.
    virtual const std::shared_ptr<TavuNet::TavuItem>& Item() const = 0;
    virtual void OnPropertiesChanged() = 0;
};

}  // namespace Tavu
