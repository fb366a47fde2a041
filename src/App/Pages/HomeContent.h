#pragma once

#include <Async/Task.h>

namespace Tavu {

/// Why everything around the user is loaded again.
enum class PageRefreshReason { None = 0, PageLoad = 1, FullRefresh = 2, AccountSwitch = 3, PrimaryServerSwitch = 4 };

/// The data source of the home page. What it shows depends on the same server and user as everything around it, so both
/// are loaded together.
class IHomeContent {
public:
    virtual ~IHomeContent() = default;

    virtual bool IsEmpty() const = 0;
    /// Nothing stays, or still arrives, of what was shown.
    virtual void Clear() = 0;
    /// It is about to be loaded, and need not do so by itself when its server is back.
    virtual void StopWaitingForServer() = 0;
    /// Fails only by cancellation, when a later run takes over: the page says what went wrong.
    virtual Async::Task<> RefreshStateAsync(PageRefreshReason reason) = 0;
};

}  // namespace Tavu
