#include "Invariant.h"

#include "CrashReportHelper.h"

namespace TavuNet::Invariant {

void Assert(bool condition, std::string_view message, std::source_location location) {
    if (condition) return;
    std::string text = fmt::format("{0} ({1}) - {2}", location.file_name(), location.line(), location.function_name());
    if (!message.empty()) text += fmt::format(": {0}", message);
    TavuTrace::Warning(std::string_view(text));
    CrashReportHelper::LogMessage(QString::fromStdString(text), CrashReportLogLevel::Warning);
}

}  // namespace TavuNet::Invariant
