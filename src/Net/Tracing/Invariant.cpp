#include "Invariant.h"

#include "CrashReportHelper.h"

#include <mutex>
#include <set>

namespace TavuNet::Invariant {

namespace {

bool IsFirstReport(const std::source_location& location) {
    static std::mutex mutex;
    static std::set<std::pair<std::string_view, std::uint_least32_t>> places;
    const std::scoped_lock lock(mutex);
    return places.emplace(location.file_name(), location.line()).second;
}

}  // namespace

void Assert(bool condition, std::string_view message, std::source_location location) {
    if (condition) return;
    std::string text = fmt::format("{0} ({1}) - {2}", location.file_name(), location.line(), location.function_name());
    if (!message.empty()) text += fmt::format(": {0}", message);
    TavuTrace::Warning(std::string_view(text));
    if (CrashReportHelper::IsEnabled() && IsFirstReport(location))
        CrashReportHelper::LogMessage(QString::fromStdString(text), CrashReportLogLevel::Warning);
}

}  // namespace TavuNet::Invariant
