#pragma once

#include <Net/Http/TavuClient.h>

namespace TavuNet {

struct TimelineData;

/// Reports what this device plays. Returns what the receiver answers, or null when the answer is empty. Fails with a
/// `TavuException`. Any thread with an event loop.
class TimelineClient {
public:
    explicit TimelineClient(TavuClient::Pointer client) : client_(std::move(client)) {}

    /// Reports to a media server, which stores how far the user got.
    Async::Task<TavuClient::Container> SendTimelineAsync(const TimelineData& timeline) const;
    /// Reports to a device that controls this one. `timelines` is a `TimelineDataContainer` as XML.
    Async::Task<TavuClient::Container> SendTimelineAsync(const QByteArray& timelines, std::stop_token token = {}) const;

private:
    TavuClient::Pointer client_;
};

}  // namespace TavuNet
