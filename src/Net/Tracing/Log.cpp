#include "Log.h"

namespace TavuNet {

void Log::WriteLine(TavuEventLevel level, const std::string& text) const {
    const std::string line = fmt::format("[{}] - {}", name_, text);
    level == TavuEventLevel::Error ? TavuTrace::Error(line) : TavuTrace::Trace(level, line);
}

}  // namespace TavuNet
