#pragma once

#include <Async/Task.h>

namespace Tavu {

/// The actions that have a keyboard shortcut on the page of an item. A page that does not override one of them ignores
/// its shortcut.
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
