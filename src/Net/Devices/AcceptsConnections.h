#pragma once

#include <Async/Task.h>

#include <QUrl>

#include <chrono>
#include <stop_token>

namespace TavuNet {

/// Whether anybody accepts connections at a plain http address. Sends nothing there, so it may be called for a server
/// that the user has not allowed plain http for: one that is asleep does not even accept a connection.
Async::Task<bool> AcceptsConnectionsAsync(QUrl address, std::chrono::milliseconds timeout, std::stop_token token);

}  // namespace TavuNet
