#pragma once

#include <Async/Task.h>

namespace Tavu {

/// Why the shell loads the account, the server, the menu and the current page again.
enum class PageRefreshReason { None = 0, PageLoad = 1, FullRefresh = 2, AccountSwitch = 3, PrimaryServerSwitch = 4 };

/// The data source of the home page. Its content depends on the same server and user as the shell around it, so both
/// are loaded together.
class IHomeContent {
public:
    virtual ~IHomeContent() = default;

    /// No row has a tile.
    virtual bool IsEmpty() const = 0;
    /// Removes everything that was shown, and cancels requests whose answers would bring it back.
    virtual void Clear() = 0;
    /// The caller is about to refresh the page, which need not do so by itself any more when its server is back.
    virtual void StopWaitingForServer() = 0;
    /// Fails only by cancellation, when a later refresh replaces this one: the page itself shows all other errors.
    virtual Async::Task<> RefreshStateAsync(PageRefreshReason reason) = 0;
};

}  // namespace Tavu
