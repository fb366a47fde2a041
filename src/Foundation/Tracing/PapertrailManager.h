#pragma once

#include <Net/Services/ObservableTimeoutBoolean.h>
#include <Net/Tracing/ITraceSink.h>
#include <Platform/Process/ProcessWide.h>
#include <Platform/Storage/InstallationSettings.h>

namespace TavuNet {
class PapertrailClient;
}

namespace Tavu {

class Preferences;

/// "Network logging", which somebody who wants help switches on: for twenty minutes the log also goes to the collector
/// of the installation, and the user's own servers are asked to send theirs. It ends early when he signs out, when
/// another user of the home takes over, or when no log is wanted any more. Without a collector it does nothing.
class PapertrailManager : public TavuNet::ObservableTimeoutBoolean,
                          public TavuNet::ITraceSink,
                          public Platform::ProcessWide<PapertrailManager> {
    Q_OBJECT
public:
    static constexpr std::chrono::minutes DefaultTimeout{20};

    /// `preferences` live longer.
    PapertrailManager(const Platform::InstallationSettings& installation, Preferences& preferences,
                      Async::Clock& clock);
    ~PapertrailManager() override;

    /// Whether the installation names one.
    bool HasCollector() const { return !host_.isEmpty(); }
    bool IsEnabled() const override { return Value() && client_.load(); }
    Async::Task<> TraceAsync(TavuNet::TavuEventLevel level, int threadId, std::string message) override;

private:
    void OnValueChanged(bool isOn);
    static Async::Task<> AskServersAsync(std::stop_token token);

    const QString host_;
    const QString port_;
    std::atomic<std::shared_ptr<TavuNet::PapertrailClient>> client_;  ///< since it was first on
    Async::Latest asking_{Token()};
};

}  // namespace Tavu
