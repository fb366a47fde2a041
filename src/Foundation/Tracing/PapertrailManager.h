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

/// "Network logging", which a user switches on to get help: for twenty minutes the log is also sent to the collector of
/// the installation, and the user's own servers are asked to send theirs. It ends early when logging is switched off,
/// and the process ends it before the user changes. Without a collector it does nothing.
class PapertrailManager : public TavuNet::ObservableTimeoutBoolean,
                          public TavuNet::ITraceSink,
                          public Platform::ProcessWide<PapertrailManager> {
    Q_OBJECT
public:
    static constexpr std::chrono::minutes DefaultTimeout{20};

    /// `preferences` must outlive this object.
    PapertrailManager(const Platform::InstallationSettings& installation, Preferences& preferences,
                      Async::Clock& clock);
    ~PapertrailManager() override;

    /// Whether the installation names a collector.
    bool HasCollector() const { return !host_.isEmpty(); }
    bool IsEnabled() const override { return Value() && client_.load(); }
    Async::Task<> TraceAsync(TavuNet::TavuEventLevel level, int threadId, std::string message) override;

private:
    void OnValueChanged(bool isOn);
    static Async::Task<> AskServersAsync(std::stop_token token);

    const QString host_;
    const QString port_;
    /// Made when network logging is first switched on.
    std::atomic<std::shared_ptr<TavuNet::PapertrailClient>> client_;
    Async::Latest asking_{Token()};
};

}  // namespace Tavu
