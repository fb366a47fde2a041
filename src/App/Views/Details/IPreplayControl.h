#pragma once

#include <Async/Task.h>

namespace Tavu {

/// What people do by key with what a page is about. A page without one of these ignores its key.
class IPreplayControl {
public:
    virtual ~IPreplayControl() = default;

    virtual Async::Task<> ResumeAsync() { return Nothing(); }
    virtual Async::Task<> MarkAsWatchedAsync(bool /*isWatched*/) { return Nothing(); }
    virtual Async::Task<> QueueAsync() { return Nothing(); }
    virtual Async::Task<> DeleteAsync() { return Nothing(); }
    virtual Async::Task<> ForceDirectPlayAsync() { return Nothing(); }
    virtual Async::Task<> PlayPrimaryExtraAsync() { return Nothing(); }

private:
    static Async::Task<> Nothing() { co_return; }
};

}  // namespace Tavu
