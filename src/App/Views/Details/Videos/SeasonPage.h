#pragma once

#include "SeasonPageDataSource.h"

#include <App/Views/Details/RichMediaPageBase.h>
#include <App/Views/Details/SiblingCommands.h>

namespace Tavu {

/// The page of a season with its episodes. "Previous" and "Next" in the heading lead to the neighbouring seasons.
class SeasonPage : public RichMediaPageBase<SeasonPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::SeasonPage;

    SeasonPage();

    Q_INVOKABLE void Open(Tavu::BindableBase* episode) { OpenTile(episode); }
    Q_INVOKABLE void Resume(Tavu::BindableBase* episode) { ResumeTile(episode); }

    OrderRules Rules() const override { return PageOrders::detailsWithSiblings; }
    Async::Task<> ObeyItselfAsync(PlayerOrder::Any order) override {
        return PageOrders::skips.Has(order) ? siblings_->ObeyAsync(order) : RichMediaPageBase::ObeyItselfAsync(order);
    }

private:
    const std::shared_ptr<SiblingCommands> siblings_;
};

}  // namespace Tavu
