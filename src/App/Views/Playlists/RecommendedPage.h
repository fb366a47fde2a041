#pragma once

#include "AccountListPage.h"

namespace Tavu {

/// The videos that friends have recommended to the user.
class RecommendedPage : public AccountListPage<RecommendedPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::RecommendedPage;

    TavuNet::MetricsRecord GetMetricsPageProperties() const override { return {{"page", "recommended"}}; }
};

}  // namespace Tavu
