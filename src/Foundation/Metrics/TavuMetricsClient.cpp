#include "TavuMetricsClient.h"

#include "MetricsContext.h"

#include <Net/Devices/NetworkBehavior.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Metrics/TavuMetricsHttpClient.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// Null when nobody is signed in.
QString GetUserId() {
    const auto* manager = TavuServerManager::Current();
    const qint64 id = manager ? manager->MyTavuAccount().id : MyTavuAccount::InvalidUserId;
    return id == MyTavuAccount::InvalidUserId ? QString() : QString::number(id);
}

QString ToText(std::optional<DisplayOrientation> orientation) {
    if (!orientation) return {};
    return orientation == DisplayOrientation::Portrait ? "portrait" : "landscape";
}

}  // namespace

TavuMetricsClient::TavuMetricsClient(std::shared_ptr<const DisplayInfoService> display, Async::Clock& clock)
    : display_(std::move(display)), store_(Async::Make<TavuMetricsBackingStore>(clock)) {}

void TavuMetricsClient::SetEnabled(bool isEnabled) {
    isEnabled = isEnabled && !TavuMetricsHttpClient::MetricsEndpoint().isEmpty();
    if (isEnabled == store_->IsEnabled()) return;
    store_->SetEnabled(isEnabled);
    battery_ = isEnabled ? Async::Make<Platform::Battery>() : nullptr;
}

void TavuMetricsClient::Report(MetricsEvent event) {
    if (!Current()) return;
    const auto time = Async::Clock::Current().Now();
    Async::Home::Main().Run([event = std::move(event), time] {
        if (auto* client = Current()) client->Add(event, time);
    });
}

void TavuMetricsClient::Add(const MetricsEvent& event, Async::Clock::Time time) {
    if (!store_->IsEnabled()) return;
    Log("TavuMetricsClient").Debug("Storing {0} metric event", event.name);
    if (device_.isEmpty()) device_ = TavuMetricsHttpClient::GetTavuDeviceKeyValuePairs();

    MetricsRecord status = GetDeviceStatus(GetInternetConnectionProfile(), battery_->Report());
    if (event.deviceStatus == DeviceStatusField::DisplayOrientation)
        status.emplace_back("orientation", ToText(display_->Orientation()));
    const MetricsRecord context{{"deviceStatus", QVariant::fromValue(status)},
                                {"device", QVariant::fromValue(device_)}};
    store_->Add({
        {"userId", GetUserId()},
        {"deviceIdentifier", TavuDefaultHttpHeaders::Current().clientIdentifier},
        {"event", event.name},
        {"timestamp", qint64(std::chrono::floor<std::chrono::seconds>(time.time_since_epoch()).count())},
        {"interaction", event.isInteraction},
        {"properties", event.properties.isEmpty() ? QVariant() : QVariant::fromValue(event.properties)},
        {"context", QVariant::fromValue(context)},
    });
}

}  // namespace Tavu
