#pragma once

#include "AccountListPage.h"

namespace Tavu {

/// The "Watch Later" list of the user.
class WatchLaterPage : public AccountListPage<WatchLaterPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::WatchLaterPage;

    TavuNet::MetricsRecord GetMetricsPageProperties() const override { return {{"page", "watchLater"}}; }
};

}  // namespace Tavu
