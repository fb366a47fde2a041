#pragma once

#include "PhotoTagsPageDataSource.h"

#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// Groups of photos that have something in common with the one from which the user came.
class PhotoTagsPage : public SuspendResumePage<PhotoTagsPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::PhotoTagsPage;

    TavuNet::MetricsRecord GetMetricsPageProperties() const override;

    /// Shows the photos of the group.
    Q_INVOKABLE void Open(Tavu::PhotoTagGroupDataSource* group);

private:
    Async::Task<> OpenAsync(std::shared_ptr<TavuNet::TavuItem> group);
};

}  // namespace Tavu
