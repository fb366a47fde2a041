#pragma once

#include "NavBarSections.h"

#include <App/Pages/HomeContent.h>
#include <App/Views/Account/UsersDataSource.h>
#include <App/Views/Servers/ServerChoice.h>
#include <Async/Lock.h>
#include <Async/Scope.h>

namespace Tavu {

/// What the window shows where the page will be, or is.
enum class ShellPageState { NotLoaded = 0, Loading = 1, Refreshing = 2, Normal = 3, NoConnection = 4, NoContent = 5 };

enum class PageRefreshState { Invalid = 0, Loading = 1, Refreshing = 2, Loaded = 3 };

/// Loads everything that depends on the user and his server: account, connections, home page and menu. This happens at
/// the start, and by itself when another user or server takes over. Main thread only.
class ShellRefresh : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString pageState READ PageStateName NOTIFY pageStateChanged)
    Q_PROPERTY(bool isSearching READ IsSearching NOTIFY isSearchingChanged)

public:
    /// The manager lives longer.
    ShellRefresh(TavuNet::TavuServerManager& manager, std::shared_ptr<ServerChoice> servers,
                 std::shared_ptr<UsersDataSource> users, std::shared_ptr<NavBarSectionsDataSource> menu)
        : manager_(manager), servers_(std::move(servers)), users_(std::move(users)), menu_(std::move(menu)) {}

    ShellPageState PageState() const { return pageState_; }
    QString PageStateName() const;
    /// The server is away, which the user hears at once. It is looked for, and so are others.
    bool IsSearching() const { return isSearching_; }

    using BindableBase::RefreshStateAsync;
    /// One after the other; fails only by cancellation.
    Async::Task<> RefreshStateAsync(PageRefreshReason reason);
    /// None is under way then, nor waits for its turn.
    Async::Task<> EndOfRunsAsync(std::stop_token token);

    /// Begins to follow users and servers, as long as `scope` lives.
    void Follow(Async::Scope& scope);
    /// The user is on another page.
    void OnPageChanged();
    /// The pages are there with the data of the last run.
    void OnResumedState();
    void OnAppResumed();

signals:
    void pageStateChanged();
    void isSearchingChanged();

private:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    Async::Task<> RefreshAsync(PageRefreshReason reason, std::stop_token lifetime);
    Async::Task<> SignInSilentlyAsync(std::stop_token token);
    template <class News>
    Async::Task<> ShowUsersAsync(Async::Task<News> news);
    void ForgetUser();
    void OnServerAvailable();
    void ShowLibraryOfCameraUpload();
    /// The search can find nothing better than a server that waits for the user's consent.
    bool IsConsentNeeded() const;
    Async::Task<> WaitForServerAsync(std::stop_token lifetime);
    Async::Task<> RefreshPageStateAsync(PageRefreshReason reason);
    void SetRefreshState(PageRefreshState state);
    void UpdateShellPageState();
    Async::Task<> NotifyShellContentLoadedAsync(std::stop_token token);

    TavuNet::TavuServerManager& manager_;
    const std::shared_ptr<ServerChoice> servers_;
    const std::shared_ptr<UsersDataSource> users_;
    const std::shared_ptr<NavBarSectionsDataSource> menu_;

    QString primaryServerId_;  ///< for which it was loaded last
    ShellPageState pageState_ = ShellPageState::NotLoaded;
    std::shared_ptr<const void> userWait_;  ///< without a connection
    PageRefreshState refreshState_ = PageRefreshState::Invalid;
    bool isHomeDue_ = true;        ///< the present run, or the first, will load the home page if the user is there
    bool isHomeMissed_ = false;    ///< by the last run: the user was elsewhere, or had yet to say who he is
    bool isCutShort_ = false;      ///< the last run, so another has to follow
    bool isServerMissed_ = false;  ///< by the last run, so another has to follow when it is there
    bool isSearching_ = false;
    PageRefreshReason pendingRefreshReason_ = PageRefreshReason::None;
    bool isInitialConnectionTestDone_ = false;

    Async::Lock refreshing_;
    int runs_ = 0;  ///< so far
};

}  // namespace Tavu
