#pragma once

#include "EpisodePageDataSource.h"
#include "SiblingCommands.h"
#include "VideoPreplayPageBase.h"

namespace Tavu {

/// One episode. The heading leads to those beside it.
class EpisodePage : public VideoPreplayPageBase<EpisodePageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::EpisodePage;

    EpisodePage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override {
        return {{"page", "preplay"},
                {"type", TavuNet::ToMetricsType(TavuNet::MetadataType::Episode)},
                {"context", DataSource().Origin()}};
    }

    // These turn pages when they mean no player.

    Async::Task<> StepForwardAsync(PlayerType type) override { return siblings_->GoAsync(1, type); }
    Async::Task<> SkipNextAsync(PlayerType type) override { return siblings_->GoAsync(1, type); }
    Async::Task<> StepBackAsync(PlayerType type) override { return siblings_->GoAsync(-1, type); }
    Async::Task<> SkipPreviousAsync(PlayerType type) override { return siblings_->GoAsync(-1, type); }

private:
    const std::shared_ptr<SiblingCommands> siblings_;
};

}  // namespace Tavu
