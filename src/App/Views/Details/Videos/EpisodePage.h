#pragma once

#include "EpisodePageDataSource.h"

#include <App/Views/Details/PreplayPageBase.h>
#include <App/Views/Details/SiblingCommands.h>

namespace Tavu {

/// The page of an episode. "Previous" and "Next" in the heading lead to its neighbours.
class EpisodePage : public PreplayPageBase<EpisodePageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::EpisodePage;

    EpisodePage();

    OrderRules Rules() const override { return PageOrders::detailsWithSiblings; }
    Async::Task<> ObeyItselfAsync(PlayerOrder::Any order) override {
        return PageOrders::skips.Has(order) ? siblings_->ObeyAsync(order) : PreplayPageBase::ObeyItselfAsync(order);
    }

private:
    const std::shared_ptr<SiblingCommands> siblings_;
};

}  // namespace Tavu
