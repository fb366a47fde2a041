#pragma once

#include <Net/Timelines/TimelineData.h>

namespace Tavu {

/// For whom a timeline is made. Servers need to know less than those who show what plays here.
enum class TimelineDataTarget { Server = 1, Controller = 2 };
Q_DECLARE_FLAGS(TimelineDataTargets, TimelineDataTarget)
Q_DECLARE_OPERATORS_FOR_FLAGS(TimelineDataTargets)

/// Tells all that plays on this device, or could. The page that the user is on does:
/// `dynamic_cast<ITimelineDataGenerator*>(PageNavigation::Current())`. Main thread only.
class ITimelineDataGenerator {
public:
    virtual ~ITimelineDataGenerator() = default;

    /// A timeline for every kind of media, what is not playing being `Stopped`.
    virtual TavuNet::TimelineDataContainer GetTimelineData(TimelineDataTargets targets) = 0;
};

/// A page that plays says so itself, with the timeline for its own kind of media. Main thread only.
class IMediaTimelineDataGenerator {
public:
    virtual ~IMediaTimelineDataGenerator() = default;

    /// None while it does not know yet what it is going to play.
    virtual std::optional<TavuNet::TimelineData> GetMediaTimelineData(TimelineDataTargets targets) = 0;
};

}  // namespace Tavu
