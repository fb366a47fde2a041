#pragma once

#include "ApplicationBehavior.h"

#include <Async/Clock.h>
#include <Foundation/Metrics/TavuMetricsEventRelayer.h>
#include <Platform/Process/RunMarker.h>

#include <optional>

namespace Tavu {

class Preferences;

/// Tells the metrics service when the application is used. A session begins with a start, except one that follows a
/// link, and ends when nobody has used the application for an hour, which the next start or resume notices.
class MetricsSessionApplicationBehavior : public ApplicationBehavior {
public:
    static constexpr std::chrono::hours EndOfSession{1};

    MetricsSessionApplicationBehavior(Preferences& preferences, const TavuNet::TavuServerManager& serverManager,
                                      Platform::PreviousExecutionState previous, bool isLink, Async::Clock& clock)
        : preferences_(preferences),
          serverManager_(serverManager),
          previous_(previous),
          isLink_(isLink),
          clock_(clock) {}

    void OnInitializingProcess() override;
    void OnVisibilityChanged(bool isVisible) override;
    void OnSuspending() override { RememberActivity(); }
    void OnResuming() override { ReportLastSession(); }

private:
    void ReportLastSession();
    void BeginSession();
    void RememberActivity();

    Preferences& preferences_;
    const TavuNet::TavuServerManager& serverManager_;
    const Platform::PreviousExecutionState previous_;
    const bool isLink_;
    Async::Clock& clock_;
    std::optional<TavuMetricsEventRelayer> relayer_;
};

}  // namespace Tavu
