#pragma once

#include "ShellRefresh.h"

#include <App/Pages/PageDataSource.h>
#include <App/Views/Search/SearchBoxDataSource.h>

namespace Tavu {

struct TavuShellState : PageDataSourceState {
    TavuNet::TavuContainerState sections;  ///< the library's sections, for the menu

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("NavBarSections", sections);
    }
};

/// The data of the shell around the pages: the menu, the server, the user. Main thread only.
class TavuShellDataSource : public PageDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::NavBarSectionsDataSource* menu READ MenuData CONSTANT)
    Q_PROPERTY(Tavu::ServerChoice* servers READ ServersData CONSTANT)
    Q_PROPERTY(Tavu::UsersDataSource* users READ UsersData CONSTANT)
    Q_PROPERTY(Tavu::ShellRefresh* refresh READ RefreshData CONSTANT)
    Q_PROPERTY(Tavu::SearchBoxDataSource* searchBox READ SearchBoxData CONSTANT)

public:
    using State = TavuShellState;
    State SaveState() const { return {.sections = menu_->SaveSections()}; }
    bool RestoreState(const State& state) {
        menu_->RestoreSections(state.sections);
        return true;
    }

    TavuShellDataSource();

    NavBarSectionsDataSource& Menu() const { return *menu_; }
    const std::shared_ptr<ServerChoice>& Servers() const { return servers_; }
    ShellRefresh& Refresh() const { return *refresh_; }
    SearchBoxDataSource& SearchBox() const { return *searchBox_; }

    /// Opens the sign-in, or the choice of another user of the home. Returns false when the user is signed in without a
    /// home.
    bool ChooseUser();

    Async::Task<> LoadStateAsync(NavigationParameter, std::stop_token) override {
        return refresh_->RefreshStateAsync(PageRefreshReason::PageLoad);
    }
    Async::Task<> RefreshStateAsync(std::stop_token) override {
        return refresh_->RefreshStateAsync(PageRefreshReason::FullRefresh);
    }
    void OnResumedState() override { refresh_->OnResumedState(); }
    void OnAppResumed() override { refresh_->OnAppResumed(); }

protected:
    void RegisterPageAndSubPageScope(Async::Scope& scope) override { refresh_->Follow(scope); }

private:
    NavBarSectionsDataSource* MenuData() const { return menu_.get(); }
    ServerChoice* ServersData() const { return servers_.get(); }
    UsersDataSource* UsersData() const { return users_.get(); }
    ShellRefresh* RefreshData() const { return refresh_.get(); }
    SearchBoxDataSource* SearchBoxData() const { return searchBox_.get(); }

    TavuNet::TavuServerManager& manager_;
    const std::shared_ptr<NavBarSectionsDataSource> menu_ = Async::Make<NavBarSectionsDataSource>();
    const std::shared_ptr<ServerChoice> servers_;
    const std::shared_ptr<UsersDataSource> users_;
    const std::shared_ptr<ShellRefresh> refresh_;
    const std::shared_ptr<SearchBoxDataSource> searchBox_ = Async::Make<SearchBoxDataSource>();
};

}  // namespace Tavu
