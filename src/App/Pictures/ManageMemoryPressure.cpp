#include "ManageMemoryPressure.h"

#include "PictureStore.h"

#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using Platform::MemoryUsageLevel, TavuNet::TavuTrace;

namespace {

constexpr TavuNet::Log behaviorLog{"ManageMemoryPressureApplicationBehavior"};

}  // namespace

ManageMemoryPressureApplicationBehavior::ManageMemoryPressureApplicationBehavior(
    const Platform::MemoryPressure& pressure) {
    connect(&pressure, &Platform::MemoryPressure::usageIncreased, this, &OnMemoryUsageIncreased);
}

void ManageMemoryPressureApplicationBehavior::OnMemoryUsageIncreased(MemoryUsageLevel level) {
    behaviorLog.Info("Memory usage increased (now {0})", TavuNet::EnumName(level));
    if (level < MemoryUsageLevel::High) return;
    PictureStore::Current()->ClearMemory();
    Platform::ReleaseFreeMemory();
    behaviorLog.Verbose("Finished reducing memory usage (memory usage at {0})",
                        ToFriendlyFileSize(qint64(Platform::MemoryUsage())));
}

}  // namespace Tavu
