#pragma once

#include "MetricsRecord.h"

#include <Async/Task.h>

#include <QUrl>

#include <chrono>

/// Client of the service that collects usage events, if the installation names one.
namespace TavuNet::TavuMetricsHttpClient {

/// Where the events go; empty without a service.
QUrl MetricsEndpoint();

/// The properties of this device that the service receives: "device", "platform", "version" and the like.
MetricsRecord GetTavuDeviceKeyValuePairs();

/// Sends a list of events, as `ConvertRequestsToJson` writes it. Ends when the service has taken it; fails as all
/// requests do.
Async::Task<> PostAsync(QByteArray events, std::chrono::milliseconds timeout, std::stop_token token = {});

}  // namespace TavuNet::TavuMetricsHttpClient
