#pragma once

#include "ApplicationBehavior.h"

#include <Foundation/Display/DisplayActiveScope.h>

#include <optional>

namespace TavuNet {
class TavuServerManager;
}

namespace Tavu {

class Preferences;

/// Keeps the display from turning off while the application runs, if the preferences say so.
class KeepDisplayActiveAccordingToPreferenceApplicationBehavior : public ApplicationBehavior {
public:
    explicit KeepDisplayActiveAccordingToPreferenceApplicationBehavior(const Preferences& preferences)
        : preferences_(preferences) {}

    void OnInitializingProcess() override;
    void OnSuspending() override { request_.reset(); }
    void OnResuming() override { Update(); }

private:
    void Update();

    const Preferences& preferences_;
    std::optional<DisplayActiveScope> request_;
};

/// Tags crash reports with the state of the connection to the primary server.
class UpdateSentryWithActiveServerConnectionStatusApplicationBehavior : public ApplicationBehavior {
public:
    UpdateSentryWithActiveServerConnectionStatusApplicationBehavior(const Preferences& preferences,
                                                                    const TavuNet::TavuServerManager& manager)
        : preferences_(preferences), manager_(manager) {}

    void OnInitializingProcess() override;

private:
    void UpdateSentryExtraData();

    const Preferences& preferences_;
    const TavuNet::TavuServerManager& manager_;
};

}  // namespace Tavu
