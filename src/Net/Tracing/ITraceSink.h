#pragma once

#include "TavuTrace.h"

namespace TavuNet {

/// Where the lines of the log also go, beside the file.
class ITraceSink {
public:
    virtual ~ITraceSink() = default;

    /// Asked for each message, on the thread that writes it: has to answer at once.
    virtual bool IsEnabled() const = 0;
    /// Gets each message with its tokens masked, in order, on one thread of the log's own that runs an event loop. What
    /// this thread itself logs goes to the file alone. `threadId` tells who wrote the message.
    virtual Async::Task<> TraceAsync(TavuEventLevel level, int threadId, std::string message) = 0;
};

}  // namespace TavuNet
