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
/// within this one. A page that opens while the user controls another player shows them on that player, too.
class PhotoGalleryPage : public SuspendResumePage<PhotoGalleryPageDataSource>, public IMediaTimelineDataGenerator {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")
    /// Whether the controls are visible.
    Q_PROPERTY(bool isInteractive READ IsInteractive NOTIFY isInteractiveChanged)
    Q_PROPERTY(bool isPointerOver MEMBER isPointerOver_)  // over one of the controls
    /// The frame with the video page of a clip; null while none is open.
    Q_PROPERTY(Tavu::PageFrame* videoFrame READ VideoFrame NOTIFY videoFrameChanged)
    Q_PROPERTY(Tavu::Command* players READ Players CONSTANT)
    Q_PROPERTY(bool isSaving MEMBER isSaving_ NOTIFY isSavingChanged)

public:
    static constexpr auto Name = NavigationPage::PhotoGalleryPage;
    /// How long the controls stay after the user's last input.
    static constexpr std::chrono::seconds AutoHideInterval{3};

    PhotoGalleryPage();

    bool IsRemoteControlPage() const override { return remote_ != nullptr; }
    TavuNet::MetricsRecord GetMetricsPageProperties() const override;
    std::optional<TavuNet::TimelineData> GetMediaTimelineData(TimelineDataTargets targets) override;

    bool IsInteractive() const { return isInteractive_; }
    /// Any input of the user: shows the controls for a while.
    Q_INVOKABLE void Interact();
    Q_INVOKABLE void HideControls();

    PageFrame* VideoFrame() const { return videoFrame_.get(); }
    Q_INVOKABLE void ToggleSlideshow();
    // For the other player that shows the photos.
    Q_INVOKABLE void Stop();
    Q_INVOKABLE void ChangeRepeat();
    /// Plays the selected photo if it is a clip.
    Q_INVOKABLE void PlayVideo() { OpenVideo({}); }

    Q_INVOKABLE void ShowRelatedPhotos();
    Q_INVOKABLE void OpenShareMenu(const QRectF& button);
    /// Remembers the photo on show as the one to save, since another device may show the next one while the user
    /// chooses a file. Returns the suggested file.
    Q_INVOKABLE QUrl BeginSaving();
    Q_INVOKABLE void Save(const QUrl& file);
    /// Like `Save`, but with a typed name, and asks before it replaces another file. For a file dialog that does
    /// neither.
    Q_INVOKABLE void AskAndSave(const QUrl& folder, const QString& name);

    OrderRules Rules() const override;
    Async::Task<> ObeyItselfAsync(PlayerOrder::Any order) override;
    PlayQueuePageNavigationParams GetPlaying() const override { return {.queue = DataSource().GetPlayQueue()}; }

    bool OnBackPress() override;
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
    static void HidePointer(bool isHidden);
    void OnPhotoChanged();
    void RememberPhoto() const;
    Async::Task<> HideLaterAsync(std::stop_token token);
    Async::Task<> SaveAsync(QString path);
    Async::Task<> AskAndSaveAsync(QString path);

    Async::Task<> ShowThereAsync(std::stop_token visit);
    /// Null while only this device shows the photos, and until the other player does.
    std::shared_ptr<RemotePlayback> GetRemotePlayback() const;

    /// Null while no clip is open.
    PageBase* GetVideoPage() const;
    void OpenVideo(std::optional<std::chrono::milliseconds> offset);
    void CloseVideo();
    void GoOnWithMusic();

    const std::shared_ptr<Command> players_;
    const std::shared_ptr<RemoteControlPhotoGalleryFacet> remote_;
    std::shared_ptr<PageFrame> videoFrame_;
    bool isMusicInterrupted_ = false;  ///< by a clip
    std::optional<DisplayActiveScope> display_;
    std::shared_ptr<TimelineSendContext> timeline_;  ///< made for the first photo; its server is told of all photos
    bool isInteractive_ = true;
    bool isPointerOver_ = false;
    std::shared_ptr<TavuNet::TavuItem> photoToSave_;
    bool isSaving_ = false;
    Async::Latest autoHide_{Token()};
};

}  // namespace Tavu
