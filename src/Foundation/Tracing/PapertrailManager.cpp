#include "PapertrailManager.h"

#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/PapertrailClient.h>

namespace Tavu {

using namespace TavuNet;

PapertrailManager::PapertrailManager(const Platform::InstallationSettings& installation, Preferences& preferences,
                                     Async::Clock& clock)
    : ObservableTimeoutBoolean(DefaultTimeout, clock), host_(installation.syslogHost), port_(installation.syslogPort) {
    preferences.LogFileTraceLevel.Follow(this, [this, &preferences] {
        if (preferences.LogFileTraceLevel() == TavuEventLevel::Off) SetValue(false);
    });
    connect(this, &PapertrailManager::valueChanged, this, &PapertrailManager::OnValueChanged);
}

PapertrailManager::~PapertrailManager() = default;

void PapertrailManager::OnValueChanged(bool isOn) {
    asking_.End();
    if (!isOn || !HasCollector()) return;
    const auto userName = [] { return TavuServerManager::Published()->MyTavuAccount().userName; };
    if (!client_.load()) client_ = std::make_shared<PapertrailClient>(host_, port_, userName);
    LogExceptionIfFaulted(AskServersAsync(asking_.Begin()));
}

/// Asks the user's own servers to send their logs for as long. They stop by themselves.
Async::Task<> PapertrailManager::AskServersAsync(std::stop_token token) {
    const auto* manager = TavuServerManager::Current();
    for (const auto& server : manager->NonSharedServers()) {
        const bool isOwned = server->Ownership() == ConnectionOwnership::Owned;
        const auto client = TavuClient::FromDevice(server);
        if (!client || !isOwned || server->IsSecondary() || !manager->CanUseServer(*server)) continue;
        try {
            const QString path = QStringLiteral("/log/networked?minutes=%1").arg(DefaultTimeout.count());
            co_await (co_await client->GetAsync(path, token))->ThrowIfUnsuccessfulAsync(token);
        } catch (const std::exception&) {
            if (token.stop_requested()) co_return;
            Log("PapertrailManager").Failed(TavuEventLevel::Warning, "enabling TMS network logging");
        }
    }
}

Async::Task<> PapertrailManager::TraceAsync(TavuEventLevel level, int threadId, std::string message) {
    return client_.load()->TrySendAsync(threadId, fmt::format("{0} - {1}", GetUpperName(level), message));
}

}  // namespace Tavu
