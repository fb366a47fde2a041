#include "TavuItemDataSource.h"

namespace Tavu {

Async::Task<> TavuItemDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token token) {
    co_await BindableBase::LoadStateAsync(parameter, token);
    SetItem(std::any_cast<std::shared_ptr<TavuNet::TavuItem>>(parameter));
    OnPropertiesChanged();
}

bool TavuItemDataSource::operator==(const TavuItemDataSource& other) const {
    return this == &other || (item_ && other.item_ && *item_ == *other.item_);
}

}  // namespace Tavu
