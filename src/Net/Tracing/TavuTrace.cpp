#include "TavuTrace.h"

namespace TavuNet {

void TavuTrace::Error(std::string_view message) { Trace(TavuEventLevel::Error, message); }
void TavuTrace::Trace(TavuEventLevel, std::string_view) {}
TavuEventLevel TavuTrace::Level() { return TavuEventLevel::Off; }

}  // namespace TavuNet
