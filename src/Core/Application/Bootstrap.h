#pragma once

#include <Net/Tracing/LogIdentifier.h>
#include <Platform/InstallationSettings.h>
#include <Platform/RunMarker.h>

namespace Tavu {

class Preferences;

/// The first steps of the program with the window: it knows what build it is, writes a log, and reports its crashes as
/// far as the user allows it, now or later. After the preferences, before all else.
void BootstrapCrashReportingAndLogging(TavuNet::LogIdentifier log, Preferences& preferences,
                                       const Platform::InstallationSettings& installation,
                                       Platform::PreviousExecutionState previous);

/// One line on the way to the internet, for whoever reads the log.
void TraceNetworkStatus();

}  // namespace Tavu
