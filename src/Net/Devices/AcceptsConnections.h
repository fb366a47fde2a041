#pragma once

#include <Async/Task.h>

#include <QUrl>

#include <chrono>
#include <stop_token>

namespace TavuNet {

enum class PortUse {
    None,  ///< nobody answers: a server that is asleep does not even accept connections
    PlainHttp,
    OnlyHttps
};

/// What a plain http address of a server is good for that the user has not allowed plain http for. Sends nothing in the
/// clear, except to a port that also takes encrypted connections: there an anonymous request shows whether plain http
/// is answered as well.
Async::Task<PortUse> FindPortUseAsync(QUrl address, std::chrono::milliseconds timeout, std::stop_token token);

}  // namespace TavuNet
