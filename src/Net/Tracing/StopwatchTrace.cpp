#include "StopwatchTrace.h"

namespace TavuNet {

namespace {

/// "0:00:01.25"
std::string ElapsedText(std::chrono::nanoseconds time) {
    const std::chrono::hh_mm_ss parts(time);
    std::string text = fmt::format("{}:{:02}:{:02}.{:07}", parts.hours().count(), parts.minutes().count(),
                                   parts.seconds().count(), parts.subseconds().count() / 100);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return text;
}

}  // namespace

StopwatchTrace::~StopwatchTrace() { write_(ElapsedText(RelativeClock::ElapsedTime() - start_)); }

}  // namespace TavuNet
