#pragma once

#include "SettingsFlyoutDataSourceBase.h"

#include <Async/Scope.h>

namespace Tavu {

/// The settings for logs, diagnostics and reports: what this application records, and who gets it.
class AdvancedPreferencesFlyoutDataSource : public SettingsFlyoutDataSourceBase {
    Q_OBJECT

public:
    AdvancedPreferencesFlyoutDataSource();

    void OnFlyoutLoaded() override;
    void OnFlyoutUnloaded() override { countdown_.End(); }

private:
    void OnNetworkLoggingChanged();
    Async::Task<> CountDownAsync(std::stop_token token);
    void ShowRemainingTime();

    SettingLine* networkLogging_ = nullptr;
    Async::Latest countdown_{Token()};
};

}  // namespace Tavu
