#pragma once

#include "NavBarSections.h"

#include <App/Views/Account/UsersDataSource.h>
#include <App/Views/Home/MainPageDataSource.h>
#include <App/Views/Servers/ServerViewModels.h>
#include <Async/Lock.h>

namespace Tavu {

/// What the window shows where the page will be, or is.
enum class ShellPageState { NotLoaded = 0, Loading = 1, Refreshing = 2, Normal = 3, NoConnection = 4, NoContent = 5 };

enum class PageRefreshState { Invalid = 0, Loading = 1, Refreshing = 2, Loaded = 3 };

struct TavuShellState : PageDataSourceState {
    TavuNet::TavuContainerState sections;  ///< of the library, for the menu

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("NavBarSections", sections);
    }
};

/// Everything that stands around the pages: the menu, the server, the user. It also loads the whole
/// application anew, at the start and when another user or server takes over. Main thread only.
class TavuShellDataSource : public PageDataSource, public Platform::ProcessWide<TavuShellDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::NavBarSectionsDataSource* menu READ MenuData CONSTANT)
    Q_PROPERTY(QString pageState READ PageStateName NOTIFY pageStateChanged)
    Q_PROPERTY(bool isMainPage READ IsMainPage NOTIFY isMainPageChanged)
    Q_PROPERTY(QString primaryServerId READ PrimaryServerId NOTIFY primaryServerChanged)
    Q_PROPERTY(Tavu::TavuServerViewModel* primaryServer READ PrimaryServer NOTIFY primaryServerChanged)
    Q_PROPERTY(Tavu::ListModel* servers READ ServerList CONSTANT)
    Q_PROPERTY(bool isDiscoveryInProgress READ IsDiscoveryInProgress NOTIFY isDiscoveryInProgressChanged)
    Q_PROPERTY(Tavu::UsersDataSource* users READ Users CONSTANT)

public:
    using State = TavuShellState;
    State SaveState() const { return {.sections = menu_->SaveSections()}; }
    bool RestoreState(const State& state) {
        menu_->RestoreSections(state.sections);
        return true;
    }

    TavuShellDataSource();

    NavBarSectionsDataSource& Menu() const { return *menu_; }
    NavBarSectionsDataSource* MenuData() const { return menu_.get(); }

    ShellPageState PageState() const { return pageState_; }
    QString PageStateName() const;

    /// The home page is on show.
    bool IsMainPage() const { return isMainPage_; }
    void SetMainPage(bool isMainPage) { SetProperty(isMainPage_, isMainPage, &TavuShellDataSource::isMainPageChanged); }

    const QString& PrimaryServerId() const { return primaryServerId_; }
    /// Null while there is none.
    TavuServerViewModel* PrimaryServer() const { return servers_->Find(primaryServerId_); }
    ListModel* ServerList() const { return servers_->KnownServerViewModels().get(); }
    /// The user's choice. It may need his consent, and a later choice ends it.
    Q_INVOKABLE void SelectServer(const QString& id);
    Async::Task<> TrySetPrimaryServerAsync(QString id);

    /// For whoever looks at the servers to choose from.
    Q_INVOKABLE void LookForServers();
    bool IsDiscoveryInProgress() const;

    UsersDataSource* Users() const { return users_.get(); }
    /// Lets somebody sign in, or another one of the home take over. False when the user has to say what he wants.
    Q_INVOKABLE bool ChooseUser();
    Q_INVOKABLE void SignOut();

    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override;
    /// One after the other; fails only by cancellation.
    Async::Task<> RefreshStateAsync(PageRefreshReason reason);

    void OnResumedState() override;
    void OnAppResumed() override;

signals:
    void pageStateChanged();
    void isMainPageChanged();
    void primaryServerChanged();
    void isDiscoveryInProgressChanged();

protected:
    void RegisterPageAndSubPageScope(Async::Scope& scope) override;

private:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    Async::Task<> RefreshAsync(PageRefreshReason reason, std::stop_token lifetime);
    Async::Task<> SignInSilentlyAsync(std::stop_token token);
    template <class News>
    Async::Task<> ShowUsersAsync(Async::Task<News> news);
    void ForgetUser();
    Async::Task<> WaitForServerAsync(std::stop_token lifetime);
    Async::Task<> RefreshPageStateAsync(PageRefreshReason reason);
    void SetRefreshState(PageRefreshState state);
    void UpdateShellPageState();
    Async::Task<> NotifyShellContentLoadedAsync(std::stop_token token);

    void FollowPrimaryServer();
    Async::Task<> LookForServersAsync(std::stop_token token);
    Async::Task<> SelectServerAsync(Server server, std::stop_token selection);
    Async::Task<bool> ActivateRelayConnectionAsync(Server server, std::stop_token token);

    TavuNet::TavuServerManager& manager_;
    const std::shared_ptr<NavBarSectionsDataSource> menu_ = Async::Make<NavBarSectionsDataSource>();
    const std::shared_ptr<TavuServerViewModelManager> servers_;
    const std::shared_ptr<UsersDataSource> users_;
    QString primaryServerId_;

    ShellPageState pageState_ = ShellPageState::NotLoaded;
    PageRefreshState refreshState_ = PageRefreshState::Invalid;
    bool isCutShort_ = false;  ///< the last refresh, so another has to follow
    PageRefreshReason pendingRefreshReason_ = PageRefreshReason::None;
    bool isInitialConnectionTestDone_ = false;
    bool isMainPage_ = false;

    Async::Lock refreshing_;
    Async::Latest selection_{Token()};
};

}  // namespace Tavu
