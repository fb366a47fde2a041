#pragma once

#include <Core/Application/ApplicationBehavior.h>
#include <Platform/Process/MemoryPressure.h>

namespace Tavu {

/// Clears the cache of decoded pictures when memory becomes short. Pictures on the screen stay.
class ManageMemoryPressureApplicationBehavior : public ApplicationBehavior {
public:
    explicit ManageMemoryPressureApplicationBehavior(const Platform::MemoryPressure& pressure);

private:
    static void OnMemoryUsageIncreased(Platform::MemoryUsageLevel level);
};

}  // namespace Tavu
