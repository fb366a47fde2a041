#pragma once

#include "NavBarSections.h"

#include <App/Pages/HomeContent.h>
#include <App/Views/Account/UsersDataSource.h>
#include <App/Views/Servers/ServerChoice.h>
#include <Async/Lock.h>
#include <Async/Scope.h>

namespace Tavu {

/// Loads everything that depends on the user and the primary server. A run finds the server, refreshes the account, and
/// loads the home page and the menu. Runs begin at the start, and by themselves after a change of the user or server.
/// Main thread only.
class ShellRefresh : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    /// The name of the user whose synced media is on this device.
    Q_PROPERTY(QString syncOwner READ SyncOwner NOTIFY pageStateChanged)
    Q_PROPERTY(State pageState READ PageState NOTIFY pageStateChanged)
    Q_PROPERTY(bool isSearching READ IsSearching NOTIFY isSearchingChanged)

public:
    /// What the window shows in place of the page, or beside it.
    enum class State {
        NotLoaded,
        Loading,
        Refreshing,
        Normal,
        NoConnection,
        NoContent,
        OthersContent,  ///< this device has synced media, but of another user
        NoDisk,         ///< the disk with the synced media is missing
    };
    Q_ENUM(State)

    /// The manager outlives this object.
    ShellRefresh(TavuNet::TavuServerManager& manager, std::shared_ptr<ServerChoice> servers,
                 std::shared_ptr<UsersDataSource> users, std::shared_ptr<NavBarSectionsDataSource> menu)
        : manager_(manager), servers_(std::move(servers)), users_(std::move(users)), menu_(std::move(menu)) {}

    State PageState() const { return pageState_; }
    QString SyncOwner() const;
    /// The server is away, which the user is told at once. A search for it and for other servers is under way.
    bool IsSearching() const { return step_ == Step::Search || step_ == Step::LongSearch; }

    using BindableBase::RefreshStateAsync;
    /// Starts a run when all earlier ones are over. Fails only by cancellation.
    Async::Task<> RefreshStateAsync(PageRefreshReason reason);
    /// Ends when no run is under way, or waits for its turn.
    Async::Task<> EndOfRunsAsync(std::stop_token token);

    /// Begins to follow users and servers, as long as `scope` lives.
    void Follow(Async::Scope& scope);
    /// The user has opened another page.
    void OnPageChanged();
    /// The pages were restored with the data of the program's last run.
    void OnResumedState();
    void OnAppResumed() { CatchUp(); }

signals:
    void pageStateChanged();
    void isSearchingChanged();

private:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    /// The progress of the current run. There is only one at a time.
    enum class Step {
        None,      ///< before the first run
        Restored,  ///< before the first run, with pages from the program's last run
        Server,
        Search,      ///< looks for the server, which does not answer, or for another one
        LongSearch,  ///< the same, and most servers would have been found by now
        Content,
        Over,
    };
    /// What the last run could not load. `CatchUp` does that as soon as possible.
    struct Missed {
        bool server = false;  ///< no server could be reached
        bool home = false;    ///< the user was on another page
        bool end = false;     ///< the run was cut off when the machine went to sleep
    };

    Async::Task<> RefreshAsync(PageRefreshReason reason, std::stop_token lifetime);
    void RefreshAccount(PageRefreshReason reason);
    Async::Task<bool> FindServerAsync(PageRefreshReason reason, std::stop_token lifetime);
    Async::Task<> WaitForServerAsync(Async::Task<> search, std::stop_token lifetime);
    Async::Task<> LoadContentAsync(PageRefreshReason reason, std::stop_token lifetime);
    void CatchUp();
    Async::Task<> ResumeThisDeviceAsync(Server chosen, std::stop_token lifetime);
    void Resume();
    Async::Task<> RefreshHomeAsync(Server server, std::stop_token lifetime);
    void OpenRelay();
    Async::Task<> OpenRelayAsync(Server server, std::stop_token lifetime);

    Async::Task<> SignInSilentlyAsync(std::stop_token token);
    template <class News>
    Async::Task<> ShowUsersAsync(Async::Task<News> news);
    Async::Task<> WarnIfLostAsync(std::stop_token token);
    void OnPrimaryServerChanged(const Server& previous, TavuNet::PrimaryServerChangeReason reason);
    void ForgetUser();
    void ShowLibraryOfCameraUpload();
    bool IsServerReachable() const;
    /// The user's own server cannot be used, or none is known. The search goes on.
    bool IsServerLost() const;
    /// The search can find nothing better than a server that waits for the user's consent.
    bool IsConsentNeeded() const;
    void GoTo(Step step);
    State StateOfPage() const;
    void UpdateShellPageState();
    Async::Task<> NotifyShellContentLoadedAsync(std::stop_token token);

    TavuNet::TavuServerManager& manager_;
    const std::shared_ptr<ServerChoice> servers_;
    const std::shared_ptr<UsersDataSource> users_;
    const std::shared_ptr<NavBarSectionsDataSource> menu_;

    Async::Lock refreshing_;
    int runs_ = 0;  ///< how many have begun so far
    Step step_ = Step::None;
    PageRefreshReason reason_ = PageRefreshReason::None;  ///< of the present run
    Missed missed_;
    QString primaryServerId_;  ///< the server for which the content was loaded last

    struct Relay {
        Server server;
        Async::Task<> opening;
    };
    std::optional<Relay> relay_;      ///< the last one that was opened, or is being opened
    Async::Latest warning_{Token()};  ///< that the server of restored pages is away

    State pageState_ = State::NotLoaded;
    std::shared_ptr<const void> userWait_;  ///< exists while there is no connection
};

}  // namespace Tavu
