#pragma once

#include "PhotoGalleryPageDataSource.h"

#include <App/Pages/Navigation/PageFrame.h>
#include <App/Pages/SuspendResumePage.h>
#include <Foundation/Display/DisplayActiveScope.h>
#include <Foundation/PlayQueues/CreatePlayQueueParameters.h>
#include <Foundation/ThisPlayer/TimelineSendContext.h>

namespace Tavu {

class RemoteControlPhotoGalleryFacet;
class RemotePlayback;

/// Shows photos over the whole window, one at a time. A clip among them plays in place, on a video page of its own
/// within this one. A page that opens while the user controls another player has that one show them, too.
class PhotoGalleryPage : public SuspendResumePage<PhotoGalleryPageDataSource>, public IMediaTimelineDataGenerator {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")
    /// The controls can be seen.
    Q_PROPERTY(bool isInteractive READ IsInteractive NOTIFY isInteractiveChanged)
    Q_PROPERTY(bool isPointerOver MEMBER isPointerOver_)  // one of the controls
    /// Has the page of the clip; null while none is open.
    Q_PROPERTY(Tavu::PageFrame* videoFrame READ VideoFrame NOTIFY videoFrameChanged)
    Q_PROPERTY(Tavu::Command* players READ Players CONSTANT)
    Q_PROPERTY(bool isSaving MEMBER isSaving_ NOTIFY isSavingChanged)

public:
    static constexpr auto Name = NavigationPage::PhotoGalleryPage;
    /// The controls stay for so long after the last thing that the user did.
    static constexpr std::chrono::seconds AutoHideInterval{3};

    PhotoGalleryPage();

    bool IsRemoteControlPage() const override { return remote_ != nullptr; }
    TavuNet::MetricsRecord GetMetricsPageProperties() const override;
    std::optional<TavuNet::TimelineData> GetMediaTimelineData(TimelineDataTargets targets) override;

    bool IsInteractive() const { return isInteractive_; }
    /// The user did something.
    Q_INVOKABLE void Interact();
    Q_INVOKABLE void HideControls();

    PageFrame* VideoFrame() const { return videoFrame_.get(); }
    Q_INVOKABLE void ToggleSlideshow();
    // On the player that shows them, too.
    Q_INVOKABLE void Stop();
    Q_INVOKABLE void ChangeRepeat();
    /// The selected clip, if it is one.
    Q_INVOKABLE void PlayVideo() { OpenVideo({}); }

    Q_INVOKABLE void ShowRelatedPhotos();
    Q_INVOKABLE void OpenShareMenu(const QRectF& button);
    /// Where the user is asked to save the photo on show. That one is meant, whatever follows it while he thinks.
    Q_INVOKABLE QUrl BeginSaving();
    Q_INVOKABLE void Save(const QUrl& file);
    /// The same under a name that he typed, when nobody has asked him yet whether it may replace another file.
    Q_INVOKABLE void AskAndSave(const QUrl& folder, const QString& name);

    OrderRules Rules() const override;
    Async::Task<> ObeyItselfAsync(PlayerOrder::Any order) override;
    PlayQueuePageNavigationParams GetPlaying() const override { return {.queue = DataSource().GetPlayQueue()}; }

    Q_INVOKABLE bool OnBackPress() override;
    bool OnAcceleratorKeyActivated(const QKeyEvent& event) override;
    void OnNavigatedTo(NavigationMode mode) override;
    void OnNavigatedFrom(NavigationMode mode) override;
    void OnAppResumed() override;
    void OnLoadedState() override;
    void OnResumedState() override;

signals:
    void isInteractiveChanged();
    void videoFrameChanged();
    void isSavingChanged();

protected:
    void RegisterPageScope(Async::Scope& scope) override;

private:
    Command* Players() const { return players_.get(); }
    void SetInteractive(bool isInteractive);
    void UpdateTitleBar();
    void OnPhotoChanged();
    Async::Task<> HideLaterAsync(std::stop_token token);
    Async::Task<> SaveAsync(QString path);
    Async::Task<> AskAndSaveAsync(QString path);

    Async::Task<> ShowThereAsync(std::stop_token visit);
    /// Null while this device shows them alone, and before the other player does.
    std::shared_ptr<RemotePlayback> GetRemotePlayback() const;

    /// Null while no clip is open.
    PageBase* GetVideoPage() const;
    void OpenVideo(std::optional<std::chrono::milliseconds> offset);
    void CloseVideo();

    const std::shared_ptr<Command> players_;
    const std::shared_ptr<RemoteControlPhotoGalleryFacet> remote_;
    std::shared_ptr<PageFrame> videoFrame_;
    std::optional<DisplayActiveScope> display_;
    std::shared_ptr<TimelineSendContext> timeline_;  ///< of the first photo that was shown; its server hears of all
    bool isInteractive_ = true;
    bool isPointerOver_ = false;
    std::shared_ptr<TavuNet::TavuItem> photoToSave_;
    bool isSaving_ = false;
    Async::Latest rest_{Token()};
};

}  // namespace Tavu
