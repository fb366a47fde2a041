#pragma once

#include "VideoPreplayPageDataSource.h"

#include <App/Views/Details/PreplayFacet.h>

namespace Tavu {

/// The commands of the pages of films and episodes.
class VideoPreplayFacet : public PreplayFacet {
public:
    enum class HasTrailer { No, Yes };
    VideoPreplayFacet(PageBase& page, HasTrailer hasTrailer);
    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;

    /// Plays the video. When it was begun before, the user is asked whether to resume it.
    void Play() override;
    /// Plays this version instead of the default one.
    Async::Task<> PlayVersionAsync(VideoPreplayPageDataSource::Version version);

    Async::Task<> ResumeAsync() override;
    Async::Task<> QueueAsync() override;
    Async::Task<> ForceDirectPlayAsync() override;
    /// Plays the trailer.
    Async::Task<> PlayPrimaryExtraAsync() override;

protected:
    void Update() override;

private:
    VideoPreplayPageDataSource& Video() const { return static_cast<VideoPreplayPageDataSource&>(Data()); }

    Async::Task<> AddToWatchLaterAsync(std::shared_ptr<TavuNet::TavuItem> item);
    void OpenRatings(const QRectF& button);
    void OpenVersions(const QRectF& button);

    std::shared_ptr<Command> play_;
    std::shared_ptr<Command> trailer_;  ///< null on pages without one
    std::shared_ptr<Command> queue_;
    std::shared_ptr<Command> rate_;
    std::shared_ptr<Command> recommend_;
    std::shared_ptr<Command> versions_;
    std::shared_ptr<Command> playlist_;
    bool isQueueing_ = false;
    /// The address on the web of the video that this visit has added to Watch Later.
    QString queuedUrl_;
};

}  // namespace Tavu
