#pragma once

#include "QuickSearchHubDataSource.h"

#include <App/Binding/ProgressBarScope.h>
#include <App/Popups/FlyoutDataSource.h>
#include <Async/Scope.h>
#include <Net/Http/TavuClient.h>

namespace Tavu {

/// The quick search: the best matches on the primary server, in a panel beside the page. While that server doesn't
/// answer, those on this device. The last results are kept and shown when the panel opens again. Main thread only.
class QuickSearchFlyoutDataSource : public Tavu::FlyoutDataSource {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* hubs READ HubList CONSTANT)
    Q_PROPERTY(Tavu::ReferenceCountedProgressBar* progressBar READ GetProgressBar CONSTANT)
    Q_PROPERTY(Outcome outcome READ GetOutcome NOTIFY outcomeChanged)
    Q_PROPERTY(QString noResultsText READ NoResultsText NOTIFY outcomeChanged)
    Q_PROPERTY(bool includeChannels MEMBER includeChannels_ WRITE SetIncludeChannels NOTIFY includeChannelsChanged)
    Q_PROPERTY(bool canSearchChannels READ CanSearchChannels NOTIFY propertiesChanged)
    Q_PROPERTY(QString viewMoreResultsButtonText READ ViewMoreResultsButtonText CONSTANT)

public:
    /// The outcome of the last search; `Unknown` while one is running.
    enum class Outcome { Unknown, Results, NoResults, Failure };
    Q_ENUM(Outcome)

    using Hubs = ObservableCollection<QuickSearchHubDataSource>;

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Search/QuickSearchControl.qml"); }
    QString GetHeader() const override;
    /// Names what is searched, where the search box does not show it; empty otherwise.
    void SetHeader(const QString& header);
    void OnFlyoutLoaded() override;
    void OnFlyoutUnloaded() override;

    /// Searches for `query`, and cancels a search that is still running. An empty query repeats the last one.
    Async::Task<> ResolveSearchResultsAsync(QString query = {});
    /// Deletes query, results and options, for another user.
    void Clear();

    const Hubs& QuickSearchHubDataSources() const { return *hubs_; }
    bool IsLoading() const { return progressBar_->IsBusy(); }
    Outcome GetOutcome() const { return outcome_; }
    void SetIncludeChannels(bool include);
    static bool CanSearchChannels();

    /// Opens the page of a result; of a result in several places, that at `location`.
    Q_INVOKABLE void Open(Tavu::QuickSearchHubItemDataSource* result, Tavu::BindableBase* location = nullptr);
    /// Opens the page of a result from the hub with this identifier, and tells the user when that fails.
    static Async::Task<> OpenResultAsync(std::shared_ptr<TavuNet::TavuItem> result, QString hubIdentifier,
                                         std::shared_ptr<ReferenceCountedProgressBar> progressBar,
                                         std::stop_token token);
    /// Opens the page with the results of all servers.
    Q_INVOKABLE void ViewMoreResults() const;

signals:
    void outcomeChanged();
    void includeChannelsChanged();

private:
    using Client = TavuNet::TavuClient::Pointer;
    using Item = std::shared_ptr<TavuNet::TavuItem>;

    static QString ViewMoreResultsButtonText();
    /// For a search without results, or one that has failed. Names the server, since another one may have what the user
    /// looks for.
    QString NoResultsText() const;
    ListModel* HubList() const { return hubs_.get(); }
    ReferenceCountedProgressBar* GetProgressBar() const { return progressBar_.get(); }

    Async::Task<> SearchAsync(std::stop_token run);
    Async::Task<> SearchOnReturnAsync(std::stop_token run);
    Async::Task<bool> SearchServerAsync(Client client, std::stop_token run);
    Async::Task<> SearchChannelsAsync(Client client, std::stop_token run);
    Async::Task<> SearchThisDeviceAsync(std::stop_token run);
    void AddResults(const QString& hubIdentifier, const QString& title, const std::vector<Item>& items);

    QString query_;
    std::shared_ptr<TavuNet::TavuServer> server_;  ///< the one that was searched last
    QString header_;
    bool includeChannels_ = false;
    Outcome outcome_ = Outcome::Unknown;
    const std::shared_ptr<Hubs> hubs_ = Async::Make<Hubs>();
    /// Busy while a search is running or the page of a result is loading.
    const std::shared_ptr<ReferenceCountedProgressBar> progressBar_ = Async::Make<ReferenceCountedProgressBar>();
    Async::Latest run_{Token()};
    Async::Latest opening_{Token()};
};

}  // namespace Tavu
