#include "ManageMemoryPressure.h"

#include "PictureStore.h"

#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using Platform::MemoryUsageLevel, TavuNet::TavuTrace;

namespace {

constexpr auto behaviorTag = "ManageMemoryPressureApplicationBehavior";

}  // namespace

ManageMemoryPressureApplicationBehavior::ManageMemoryPressureApplicationBehavior(
    const Platform::MemoryPressure& pressure) {
    connect(&pressure, &Platform::MemoryPressure::usageIncreased, this, &OnMemoryUsageIncreased);
}

void ManageMemoryPressureApplicationBehavior::OnMemoryUsageIncreased(MemoryUsageLevel level) {
    TavuTrace::Info("[{0}] - Memory usage increased (now {1})", behaviorTag, TavuNet::EnumName(level));
    if (level < MemoryUsageLevel::High) return;
    PictureStore::Current()->ClearMemory();
    Platform::ReleaseFreeMemory();
    TavuTrace::Verbose("[{0}] - Finished reducing memory usage (memory usage at {1})", behaviorTag,
                       ToFriendlyFileSize(qint64(Platform::MemoryUsage())));
}

}  // namespace Tavu
