#pragma once

#include <Net/Timelines/TimelineData.h>

namespace Tavu {

/// The receiver of a timeline. Servers need fewer details than controllers, which show what plays here.
enum class TimelineDataTarget { Server = 1, Controller = 2 };
Q_DECLARE_FLAGS(TimelineDataTargets, TimelineDataTarget)
Q_DECLARE_OPERATORS_FOR_FLAGS(TimelineDataTargets)

/// Describes everything that plays on this device. The page that the user is on may do so:
/// `dynamic_cast<ITimelineDataGenerator*>(PageNavigation::Current())`. Main thread only.
class ITimelineDataGenerator {
public:
    virtual ~ITimelineDataGenerator() = default;

    /// Contains a timeline for every kind of media; those that do not play are `Stopped`.
    virtual TavuNet::TimelineDataContainer GetTimelineData(TimelineDataTargets targets) = 0;
};

/// A page that plays media, and describes that in the timeline for its own kind. Main thread only.
class IMediaTimelineDataGenerator {
public:
    virtual ~IMediaTimelineDataGenerator() = default;

    /// None while the page does not know yet what it is going to play.
    virtual std::optional<TavuNet::TimelineData> GetMediaTimelineData(TimelineDataTargets targets) = 0;
};

}  // namespace Tavu
