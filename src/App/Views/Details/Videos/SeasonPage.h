#pragma once

#include "SeasonPageDataSource.h"

#include <App/Views/Details/RichMediaPageBase.h>
#include <App/Views/Details/SiblingCommands.h>

namespace Tavu {

/// A season and its episodes. The heading leads to the seasons beside it.
class SeasonPage : public RichMediaPageBase<SeasonPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::SeasonPage;

    SeasonPage();

    Q_INVOKABLE void Open(Tavu::BindableBase* episode) { OpenTile(episode); }
    Q_INVOKABLE void Resume(Tavu::BindableBase* episode) { ResumeTile(episode); }

    // These turn pages when they mean no player.

    Async::Task<> StepForwardAsync(PlayerType type) override { return siblings_->GoAsync(1, type); }
    Async::Task<> SkipNextAsync(PlayerType type) override { return siblings_->GoAsync(1, type); }
    Async::Task<> StepBackAsync(PlayerType type) override { return siblings_->GoAsync(-1, type); }
    Async::Task<> SkipPreviousAsync(PlayerType type) override { return siblings_->GoAsync(-1, type); }

private:
    const std::shared_ptr<SiblingCommands> siblings_;
};

}  // namespace Tavu
