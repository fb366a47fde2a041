#include "MetricsSession.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/Metrics/MetricsContext.h>
#include <Foundation/Metrics/TavuMetricsClient.h>
#include <Foundation/Preferences/Preferences.h>

namespace Tavu {

using Platform::PreviousExecutionState;
using TavuNet::LogExceptionIfFaulted;
using TavuNet::Never;

namespace {

QDateTime Now(const Async::Clock& clock) {
    const auto time = std::chrono::floor<std::chrono::milliseconds>(clock.Now().time_since_epoch());
    return QDateTime::fromMSecsSinceEpoch(time.count(), Qt::UTC);
}

}  // namespace

void MetricsSessionApplicationBehavior::OnInitializingProcess() {
    ReportLastSession();
    relayer_.emplace(*EventManager::Current(), serverManager_);
    // A session continues after the system has terminated the application.
    if (!isLink_ && previous_ != PreviousExecutionState::Terminated) BeginSession();
}

void MetricsSessionApplicationBehavior::ReportLastSession() {
    const QDateTime lastActive = preferences_.MetricsLastSessionActiveTimestamp(), now = Now(clock_);
    if (lastActive == Never() || lastActive.msecsTo(now) < std::chrono::milliseconds(EndOfSession).count()) return;
    if (const QDateTime start = preferences_.MetricsSessionStartTimestamp(); start != Never())
        TavuMetricsClient::Report({
            .name = "client:shutdown",
            .properties = {{"sessionLength", ToWholeSeconds(std::chrono::milliseconds(start.msecsTo(now)))},
                           {"playbackCount", preferences_.MetricsGlobalSessionPlaybackCount()},
                           {"playbackTime", ToWholeSeconds(preferences_.MetricsGlobalSessionPlaybackTime())}},
            .isInteraction = false,
        });
    preferences_.MetricsGlobalSessionPlaybackCount.Set(0);
    preferences_.MetricsGlobalSessionPlaybackTime.Set(std::chrono::milliseconds(0));
    LogExceptionIfFaulted(preferences_.MetricsLastSessionActiveTimestamp.SetAsync(Never()));
}

/// While analytics are off, no timestamps are kept that could be reported later.
void MetricsSessionApplicationBehavior::BeginSession() {
    auto& start = preferences_.MetricsSessionStartTimestamp;
    const bool isWanted = TavuMetricsClient::IsEnabled();
    if (isWanted || start() != Never()) LogExceptionIfFaulted(start.SetAsync(isWanted ? Now(clock_) : Never()));
    TavuMetricsClient::Report({.name = "client:start"});
    preferences_.MetricsGlobalSessionPlaybackCount.Set(0);
    preferences_.MetricsGlobalSessionPlaybackTime.Set(std::chrono::milliseconds(0));
    RememberActivity();
}

void MetricsSessionApplicationBehavior::RememberActivity() {
    if (!TavuMetricsClient::IsEnabled()) return;
    LogExceptionIfFaulted(preferences_.MetricsLastSessionActiveTimestamp.SetAsync(Now(clock_)));
}

void MetricsSessionApplicationBehavior::OnVisibilityChanged(bool isVisible) {
    if (isVisible) return;
    RememberActivity();
    if (auto* metrics = TavuMetricsClient::Current()) LogExceptionIfFaulted(metrics->FlushMetricsAsync());
}

}  // namespace Tavu
