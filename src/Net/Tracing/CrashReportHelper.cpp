#include "CrashReportHelper.h"

namespace TavuNet {

void CrashReportHelper::LogException(std::exception_ptr, CrashReportTags, CrashReportExtra) {}

}  // namespace TavuNet
