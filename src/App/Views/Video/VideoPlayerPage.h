#pragma once

#include "VideoPlayerInteractiveViewModel.h"
#include "VideoPlayerPageDataSource.h"

#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// Shows a video over the whole window. `VideoPlayerFacet` plays it.
class VideoPlayerPage : public SuspendResumePage<VideoPlayerPageDataSource>, public IMediaTimelineDataGenerator {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")
    Q_PROPERTY(Tavu::VideoPlayerInteractiveViewModel* controls READ Controls CONSTANT)
    Q_PROPERTY(Tavu::Command* players READ Players CONSTANT)
    Q_PROPERTY(bool isPopupOpen READ IsPopupOpen NOTIFY isPopupOpenChanged)
    Q_PROPERTY(bool isSharing READ IsSharing NOTIFY isSharingChanged)
    /// Set while the controls appear because of Left or Right, which also move along the time line.
    Q_PROPERTY(bool isCalledToSeek MEMBER isCalledToSeek_)

public:
    static constexpr auto Name = NavigationPage::VideoPlayerPage;

    VideoPlayerPage();
    explicit VideoPlayerPage(VideoPlayerFacet::MakePlayer makePlayer);

    VideoPlayerInteractiveViewModel* Controls() const { return controls_.get(); }

    bool HasChoice() const override { return DataSource().IsPostPlayShowing(); }
    TavuNet::MetricsRecord GetMetricsPageProperties() const override;
    std::optional<TavuNet::TimelineData> GetMediaTimelineData(TimelineDataTargets targets) override {
        return facet_->GetMediaTimelineData(targets);
    }

    OrderRules Rules() const override { return PageOrders::video; }
    Async::Task<> ObeyItselfAsync(PlayerOrder::Any order) override;
    PlayQueuePageNavigationParams GetPlaying() const override { return DataSource().GetPlaying(); }

    bool OnBackPress() override;
    bool OnAcceleratorKeyActivated(const QKeyEvent& event) override;
    void OnNavigatedFrom(NavigationMode mode) override;

    /// `place` is the lower right corner of the popup, in window coordinates.
    Q_INVOKABLE void OpenPlayQueue(QPointF place);
    /// Opens the share menu for the present item. `place` is the button, in window coordinates.
    Q_INVOKABLE void Share(const QRectF& place);
    /// Whether that menu is open.
    bool IsSharing() const { return isSharing_; }

    // The post-play screen. The chosen item starts when the screen has faded out.

    Q_INVOKABLE void ChoosePostPlayItem(Tavu::PostPlayItem* item);
    /// Starts the next item after the returned number of milliseconds, unless `StopPostPlayCountdown` is called before.
    Q_INVOKABLE int StartPostPlayCountdown();
    Q_INVOKABLE void StopPostPlayCountdown() { countdown_.End(); }
    Q_INVOKABLE void OnPostPlayHidden();

signals:
    void isPopupOpenChanged();
    void isSharingChanged();

protected:
    void RegisterPageScope(Async::Scope& scope) override;

private:
    Command* Players() const { return players_.get(); }
    Async::Task<> CountDownAsync(std::stop_token token);
    void HidePostPlay(const PostPlayItem* chosen);
    Async::Task<> PlayRelatedAsync(std::shared_ptr<TavuNet::TavuItem> item);
    void HidePointer(bool isHidden);

    const std::shared_ptr<VideoPlayerFacet> facet_;
    const std::shared_ptr<VideoPlayerInteractiveViewModel> controls_;
    const std::shared_ptr<Command> players_;
    bool isSharing_ = false;
    bool isCalledToSeek_ = false;

    struct Choice {
        std::shared_ptr<TavuNet::TavuItem> item;
        bool isOfQueue;
    };
    std::optional<Choice> chosen_;
    Async::Latest countdown_{Token()};
};

}  // namespace Tavu
