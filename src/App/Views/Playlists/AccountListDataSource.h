#pragma once

#include <App/Pages/Lists/FiltersDataSource.h>
#include <App/Pages/Lists/OnlinePageDataSource.h>
#include <Foundation/Preferences/Preferences.h>

namespace Tavu {

/// A list that the account service stores for the user, with the filter (all, unwatched, watched) that was chosen last.
/// Main thread only.
class AccountListDataSource : public Tavu::OnlinePageDataSource {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ANONYMOUS

public:
    const std::shared_ptr<FiltersDataSource>& Filters() const { return filters_; }

    void OnNavigatedTo(NavigationMode mode) override;

protected:
    using DefaultFilter = Preference<ItemWatchedStatusFilter>;

    /// The account service has a list for each filter below `address`.
    AccountListDataSource(NavigationPage page, const char* emptyText, const QString& address,
                          DefaultFilter& defaultFilter);

    QString Address() const override { return filters_->Key(); }
    bool IsFiltered() const override { return filters_->Current() != 0; }
    void OnItemWatched(const EventManager::Item& item, int viewCount) override;
    Async::Task<> ReturnOfServerAsync(std::stop_token visit) override;

private:
    void ApplyFilter();

    DefaultFilter& defaultFilter_;
    const std::shared_ptr<FiltersDataSource> filters_;
};

/// The "Watch Later" list.
class WatchLaterPageDataSource : public Tavu::AccountListDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    WatchLaterPageDataSource();

protected:
    void RegisterPageAndSubPageScope(Async::Scope& scope) override;
};

/// The videos that friends have recommended to the user.
class RecommendedPageDataSource : public Tavu::AccountListDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    RecommendedPageDataSource();
};

}  // namespace Tavu
