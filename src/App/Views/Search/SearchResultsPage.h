#pragma once

#include "SearchResultsDataSource.h"

#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// Everything that was found for a text, on all servers.
class SearchResultsPage : public SuspendResumePage<SearchResultsDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    /// Opens it from the page on show.
    static void Show(const QString& queryText);

    SearchResultsPage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override { return {{"page", "search"}}; }
    bool IsOpenedWith(const NavigationParameter& parameter) const override;

    /// The page of a result. A track plays, and then the others that were found on its server.
    Q_INVOKABLE void Open(Tavu::BindableBase* tile);

private:
    std::shared_ptr<TavuNet::TavuContainer> MakeTrackList(const TavuNet::TavuItem& selected) const;
};

}  // namespace Tavu
