#pragma once

#include <Net/Model/TavuItem.h>

namespace Tavu {

/// Whatever has an item behind it: a tile, a row, a page. This is how the item that has the focus gets played, queued
/// or found again, without asking what shows it.
class ITavuItemDataSource {
public:
    virtual ~ITavuItemDataSource() = default;

    /// Null for the placeholder of something that is still on its way.
    virtual const std::shared_ptr<TavuNet::TavuItem>& Item() const = 0;
    virtual void OnPropertiesChanged() = 0;
};

}  // namespace Tavu
