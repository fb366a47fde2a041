#pragma once

#include "SearchResultsDataSource.h"

#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// The page with all results of a search, from all servers.
class SearchResultsPage : public SuspendResumePage<SearchResultsDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    /// Opens the page from the current one.
    static void Show(const QString& queryText);

    SearchResultsPage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override { return {{"page", "search"}}; }
    bool IsOpenedWith(const NavigationParameter& parameter) const override;

    /// Opens the page of a result. A track or photo is played instead, followed by the others that were found on its
    /// server.
    Q_INVOKABLE void Open(Tavu::BindableBase* tile);
    /// Plays a video from where the user left off.
    Q_INVOKABLE void Play(Tavu::BindableBase* tile);

private:
    std::shared_ptr<TavuNet::TavuContainer> MakePlayableList(const TavuNet::TavuItem& selected) const;

    Async::Latest opening_{Token()};
};

}  // namespace Tavu
