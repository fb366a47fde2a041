#pragma once

#include <Core/Application/ApplicationBehavior.h>
#include <Platform/Process/MemoryPressure.h>

namespace Tavu {

/// Lets go of the pictures in memory when that becomes short. What is on the screen stays there.
class ManageMemoryPressureApplicationBehavior : public ApplicationBehavior {
public:
    explicit ManageMemoryPressureApplicationBehavior(const Platform::MemoryPressure& pressure);

private:
    static void OnMemoryUsageIncreased(Platform::MemoryUsageLevel level);
};

}  // namespace Tavu
