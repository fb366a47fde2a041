#pragma once

#include <Net/Http/TavuClient.h>

namespace TavuNet {

struct TimelineData;

/// Tells others what this device plays. They may answer, in which case the answer is what these return, else null. Both
/// fail with a `TavuException`. Any thread with an event loop.
class TimelineClient {
public:
    explicit TimelineClient(TavuClient::Pointer client) : client_(std::move(client)) {}

    /// To a media server, which remembers how far the user got.
    Async::Task<TavuClient::Container> SendTimelineAsync(const TimelineData& timeline) const;
    /// To a device that controls this one: a `TimelineDataContainer` as XML.
    Async::Task<TavuClient::Container> SendTimelineAsync(const QByteArray& timelines, std::stop_token token = {}) const;

private:
    TavuClient::Pointer client_;
};

}  // namespace TavuNet
