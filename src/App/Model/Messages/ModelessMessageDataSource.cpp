#include "ModelessMessageDataSource.h"

namespace Tavu {

void ModelessMessageDataSource::Close() {
    const auto owner = owner_.lock();
    if (!owner) return SetMessage({});
    owner->RemoveAll([this](const ModelessMessageDataSource& message) { return &message == this; });
}

}  // namespace Tavu
