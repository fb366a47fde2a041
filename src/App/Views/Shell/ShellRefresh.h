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

/// Loads everything that depends on the user and his server. A run finds the server, asks for news of the account, and
/// loads the home page and the menu. This happens at the start, and by itself when another user or server takes over.
/// Main thread only.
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
    bool IsSearching() const { return step_ == Step::Search; }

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
    void OnAppResumed() { CatchUp(); }

signals:
    void pageStateChanged();
    void isSearchingChanged();

private:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    /// How far the present run is. Runs follow each other, so there is one.
    enum class Step {
        None,      ///< before the first
        Restored,  ///< the same, with the pages of the program's last run
        Server,
        Search,  ///< for the server, which does not answer, or another one
        Content,
        Over,
    };
    /// What the last run did not get. It is fetched as soon as that can be had.
    struct Missed {
        bool server = false;  ///< none could be reached
        bool home = false;    ///< the user was on another page
        bool end = false;     ///< the machine fell asleep in the middle
    };

    Async::Task<> RefreshAsync(PageRefreshReason reason, std::stop_token lifetime);
    void RefreshAccount(PageRefreshReason reason);
    Async::Task<bool> FindServerAsync(PageRefreshReason reason, std::stop_token lifetime);
    Async::Task<> WaitForServerAsync(std::stop_token lifetime);
    Async::Task<> LoadContentAsync(PageRefreshReason reason, std::stop_token lifetime);
    void CatchUp();

    Async::Task<> SignInSilentlyAsync(std::stop_token token);
    template <class News>
    Async::Task<> ShowUsersAsync(Async::Task<News> news);
    void OnPrimaryServerChanged(const Server& previous, TavuNet::PrimaryServerChangeReason reason);
    void ForgetUser();
    void ShowLibraryOfCameraUpload();
    bool IsServerReachable() const;
    /// The search can find nothing better than a server that waits for the user's consent.
    bool IsConsentNeeded() const;
    void GoTo(Step step);
    ShellPageState StateOfPage() const;
    void UpdateShellPageState();
    Async::Task<> NotifyShellContentLoadedAsync(std::stop_token token);

    TavuNet::TavuServerManager& manager_;
    const std::shared_ptr<ServerChoice> servers_;
    const std::shared_ptr<UsersDataSource> users_;
    const std::shared_ptr<NavBarSectionsDataSource> menu_;

    Async::Lock refreshing_;
    int runs_ = 0;  ///< so far
    Step step_ = Step::None;
    PageRefreshReason reason_ = PageRefreshReason::None;  ///< of the present run
    Missed missed_;
    QString primaryServerId_;  ///< for which it was loaded last

    ShellPageState pageState_ = ShellPageState::NotLoaded;
    std::shared_ptr<const void> userWait_;  ///< without a connection
};

}  // namespace Tavu
