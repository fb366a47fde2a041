#pragma once

#include "EpisodePageDataSource.h"

#include <App/Views/Details/PreplayPageBase.h>
#include <App/Views/Details/SiblingCommands.h>

namespace Tavu {

/// One episode. The heading leads to those beside it.
class EpisodePage : public PreplayPageBase<EpisodePageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::EpisodePage;

    EpisodePage();

    // These turn pages when they mean no player.

    Async::Task<> StepForwardAsync(PlayerType type) override { return siblings_->GoAsync(1, type); }
    Async::Task<> SkipNextAsync(PlayerType type) override { return siblings_->GoAsync(1, type); }
    Async::Task<> StepBackAsync(PlayerType type) override { return siblings_->GoAsync(-1, type); }
    Async::Task<> SkipPreviousAsync(PlayerType type) override { return siblings_->GoAsync(-1, type); }

private:
    const std::shared_ptr<SiblingCommands> siblings_;
};

}  // namespace Tavu
