#pragma once

#include "TavuTrace.h"

namespace TavuNet {

/// Receives the lines of the log in addition to the file.
class ITraceSink {
public:
    virtual ~ITraceSink() = default;

    /// Called for each message on the thread that writes it, so it must return at once.
    virtual bool IsEnabled() const = 0;
    /// Receives each message with its tokens masked, in order, on one thread of the log's own that runs an event loop.
    /// What this thread itself logs goes to the file only. `threadId` is the thread that wrote the message.
    virtual Async::Task<> TraceAsync(TavuEventLevel level, int threadId, std::string message) = 0;
};

}  // namespace TavuNet
