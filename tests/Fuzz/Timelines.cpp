// Reads whatever libFuzzer makes up as the timelines of another player. Reading must either throw one of two
// exceptions, or give timelines that are the same after they were written and read again.
#include <Net/Model/TavuContainer.h>
#include <Net/TavuException.h>
#include <Net/Timelines/TimelineData.h>

using namespace TavuNet;

namespace {

std::optional<TimelineDataContainer> Read(const QByteArray& text, const TavuContainer& container) {
    try {
        return TimelineDataContainer::FromXml(text, &container);
    } catch (const XmlException&) {
    } catch (const TavuException&) {
    }
    return std::nullopt;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const char* data, std::size_t size) {
    const TavuContainer container({}, TavuItemType::Unknown, "/playQueues/1");
    const QByteArray text(data, static_cast<qsizetype>(size));
    const auto timelines = Read(text, container);
    if (!timelines) return 0;
    timelines->HasStateChanged({});
    if (const auto timeline = timelines->ToServerTimelineData()) {
        QueryStringBuilder parameters;
        timeline->ToTimelineParameters(parameters);
        TimelineData::FromTimelineParameters(ParseQueryString(parameters.ToString()));
    }
    const auto again = Read(timelines->ToXml({.isSecure = true, .includeMetadata = true}), container);
    if (!again || again->HasStateChanged(*timelines)) std::abort();
    return 0;
}
