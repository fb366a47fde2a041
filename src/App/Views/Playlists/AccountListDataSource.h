#pragma once

#include <App/Pages/Lists/FiltersDataSource.h>
#include <App/Pages/Lists/OnlinePageDataSource.h>
#include <Foundation/Preferences/Preferences.h>

namespace Tavu {

/// A list that the account service keeps for the user, in the view that he chose last. Main thread only.
class AccountListDataSource : public Tavu::OnlinePageDataSource {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ANONYMOUS

public:
    const std::shared_ptr<FiltersDataSource>& Filters() const { return filters_; }

    void OnNavigatedTo(NavigationMode mode) override;

protected:
    using DefaultFilter = Preference<ItemWatchedStatusFilter>;

    /// The views stand below `address`.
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

/// What the user put aside.
class WatchLaterPageDataSource : public Tavu::AccountListDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    WatchLaterPageDataSource();

protected:
    void RegisterPageAndSubPageScope(Async::Scope& scope) override;
};

/// What friends recommended to him.
class RecommendedPageDataSource : public Tavu::AccountListDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    RecommendedPageDataSource();
};

}  // namespace Tavu
