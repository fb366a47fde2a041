#include "PhotoGalleryPage.h"

#include "PhotoFile.h"
#include "RemoteControlPhotoGalleryFacet.h"

#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/Navigation/NavigationObjects.h>
#include <App/Pages/Navigation/PageFocus.h>
#include <App/Pages/Playback/IMusicPlayer.h>
#include <App/Pictures/PictureStore.h>
#include <App/Popups/Toast.h>
#include <App/Popups/TryOrTell.h>
#include <App/Views/Players/PlayersCommand.h>
#include <App/Views/Video/VideoPlayerPage.h>
#include <App/Window/AutoHideCursor.h>
#include <App/Window/WindowState.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/OtherPlayers/TimelineMatching.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/ThisPlayer/TimelineSenderManager.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QDir>
#include <QKeyEvent>
#include <QScopeGuard>
#include <QStandardPaths>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

PhotoGalleryPage::PhotoGalleryPage()
    : players_(PlayersCommand::Make(*this)),
      remote_(PlayerSubscriptionManager::Current()->Player() ? Async::Make<RemoteControlPhotoGalleryFacet>()
                                                             : nullptr) {
    Chrome().SetMenuState(PageChrome::MenuState::Hidden);
    Chrome().SetTitleBar(PageChrome::TitleBar::OnPage);
    if (remote_) connect(remote_.get(), &RemoteControlPhotoGalleryFacet::ended, this, &PhotoGalleryPage::GoBack);
}

MetricsRecord PhotoGalleryPage::GetMetricsPageProperties() const {
    return {{"page", "player"}, {"type", ToMetricsType(MetadataType::Photo)}, {"mode", "browse"}};
}

void PhotoGalleryPage::RegisterPageScope(Async::Scope& scope) {
    SuspendResumePage::RegisterPageScope(scope);
    connect(&DataSource(), &PhotoGalleryPageDataSource::photoChanged, scope.Context(), [this] { OnPhotoChanged(); });
    // When a clip begins on the other player, its controls open here.
    connect(&DataSource(), &PhotoGalleryPageDataSource::isPlayingChanged, scope.Context(), [this] {
        if (remote_ && DataSource().IsPlaying()) PlayVideo();
    });
}

void PhotoGalleryPage::OnNavigatedTo(NavigationMode mode) {
    SuspendResumePage::OnNavigatedTo(mode);
    display_.emplace();
    Interact();
}

void PhotoGalleryPage::OnNavigatedFrom(NavigationMode mode) {
    SuspendResumePage::OnNavigatedFrom(mode);
    if (mode == NavigationMode::Back) RememberPhoto();
    isMusicInterrupted_ = false;  // the next page may play something
    CloseVideo();
    HidePointer(false);
    if (remote_) {
        // Only this page can control photos that nobody but the other player knows, so pause them.
        const auto& queue = DataSource().GetPlayQueue();
        if (GetRemotePlayback() && queue->IsSynthetic())
            LogExceptionIfFaulted(GetRemotePlayback()->ObeyAsync(PlayerOrder::Pause()));
        remote_->End();
    }
    autoHide_.End();
    timeline_.reset();
    display_.reset();
}

/// The page that the user comes back to goes on at the photo that he has seen last.
void PhotoGalleryPage::RememberPhoto() const {
    PageBase* page = Frame()->PageBefore(*this);
    const auto photo = DataSource().GetSelectedItem();
    if (page && photo) PageFocus::ComeBackTo(page->lastPlace, {OriginalKeyOf(*photo), DataSource().Distance()});
}

void PhotoGalleryPage::OnLoadedState() {
    SuspendResumePage::OnLoadedState();
    Interact();
    if (remote_) LogExceptionIfFaulted(ShowThereAsync(PageScope().Token()));
}

void PhotoGalleryPage::OnResumedState() {
    SuspendResumePage::OnResumedState();
    if (remote_) LogExceptionIfFaulted(ShowThereAsync(PageScope().Token()));
}

Async::Task<> PhotoGalleryPage::ShowThereAsync(std::stop_token visit) {
    co_await Async::Enter{Async::Home::Main()};  // a page cannot be left during the navigation to it
    Async::ThrowIfCanceled(visit);
    if (!PlayerSubscriptionManager::Current()->Player()) co_return GoBack();
    remote_->Start(std::shared_ptr<PhotoGalleryPageDataSource>(DataSource().KeepAlive(), &DataSource()));
}

std::shared_ptr<RemotePlayback> PhotoGalleryPage::GetRemotePlayback() const {
    return remote_ ? remote_->Playback() : nullptr;
}

void PhotoGalleryPage::OnPhotoChanged() {
    PictureStore::Current()->TryAgain();  // the server may have failed only for a moment
    if (!remote_) {                       // the other player tells servers itself
        auto* sender = TimelineSenderManager::Current();
        if (!timeline_) timeline_ = sender->AddContext(DataSource().GetSelectedItem());
        LogExceptionIfFaulted(sender->TrySendTimelineAsync(TimelineSenderManager::Force::No, PageScope().Token()));
    }
    CloseVideo();
    if (const auto menu = Chrome().Flyout()) menu->Close();  // the menu is for the photo before
    if (!DataSource().IsPlaying()) Interact();
    else PlayVideo();
}

std::optional<TimelineData> PhotoGalleryPage::GetMediaTimelineData(TimelineDataTargets targets) {
    const PhotoGalleryPageDataSource& data = DataSource();
    if (!data.IsDataLoaded() || remote_) return {};
    const bool isClip = data.IsVideoSelected();
    // A clip that the user has just left is still open.
    auto* video = isClip ? dynamic_cast<IMediaTimelineDataGenerator*>(GetVideoPage()) : nullptr;
    if (auto timeline = video ? video->GetMediaTimelineData(targets) : std::nullopt) {
        timeline->type = MediaType::Photo;
        timeline->itemType = MediaType::Video;
        return timeline;
    }
    auto timeline = TimelineData::FromItem(data.GetSelectedItem());
    timeline.type = MediaType::Photo;
    timeline.itemType = isClip ? MediaType::Video : MediaType::Photo;
    timeline.playState = data.IsPlaying() && !isClip ? TimelineState::Playing : TimelineState::Paused;
    timeline.controllable = isClip ? PlayerControl::PlayPause : PlayerControllable();
    if (!targets.testFlag(TimelineDataTarget::Controller)) return timeline;
    *timeline.controllable |= PlayerControl::Stop;
    if (data.CanSkipPrevious()) *timeline.controllable |= PlayerControl::SkipPrevious;
    if (data.CanSkipNext()) *timeline.controllable |= PlayerControl::SkipNext;
    if (data.GetPlayQueue()) {
        *timeline.controllable |= PlayerControl::PlayPause;
        SetPlayQueueData(timeline, *data.GetPlayQueue());
    }
    return timeline;
}

// The controls.

void PhotoGalleryPage::SetInteractive(bool isInteractive) {
    SetProperty(isInteractive_, isInteractive, &PhotoGalleryPage::isInteractiveChanged);
    UpdateTitleBar();
}

/// The title bar and the pointer come and go with the visible controls, which may be those of a clip.
void PhotoGalleryPage::UpdateTitleBar() {
    const auto* video = GetVideoPage();
    const auto ours = isInteractive_ ? PageChrome::TitleBar::OnPage : PageChrome::TitleBar::Away;
    Chrome().SetTitleBar(video ? video->Chrome().GetTitleBar() : ours);
    if (!video && IsInPage()) HidePointer(!isInteractive_);  // over a clip, its own page does that
}

void PhotoGalleryPage::HidePointer(bool isHidden) {
    if (auto* pointer = AutoHideCursorApplicationBehavior::Current())
        pointer->SetAutoHideMouseCursorPageOverride(isHidden);
}

void PhotoGalleryPage::Interact() {
    SetInteractive(true);
    LogExceptionIfFaulted(HideLaterAsync(autoHide_.Begin()));
}

void PhotoGalleryPage::HideControls() {
    autoHide_.End();
    SetInteractive(false);
}

Async::Task<> PhotoGalleryPage::HideLaterAsync(std::stop_token token) {
    const auto isNeeded = [this] {
        // Keep the controls while a popup or a menu is open, which belongs to one of them, and while the pointer rests
        // on one, such as "Next". During a slideshow on this device the pointer does not count.
        const bool isShowHere = DataSource().IsPlaying() && !remote_;
        const bool isUsed = DataSource().IsUserBusy() || (isPointerOver_ && !isShowHere);
        return isUsed || DataSource().IsOnlyThere();  // then they cover no photo
    };
    do co_await Async::Clock::Current().DelayAsync(AutoHideInterval, token);
    while (isNeeded());
    SetInteractive(false);
}

bool PhotoGalleryPage::OnAcceleratorKeyActivated(const QKeyEvent& event) {
    if (event.type() == QEvent::KeyPress) Interact();
    auto* video = GetVideoPage();
    return video && video->OnAcceleratorKeyActivated(event);
}

/// Leads from an open clip back to the gallery first.
bool PhotoGalleryPage::OnBackPress() {
    if (auto* video = GetVideoPage()) return video->OnBackPress();
    return WindowState::TakeStepBack() || SuspendResumePage::OnBackPress();
}

// Orders of the user, from here or from another device.

OrderRules PhotoGalleryPage::Rules() const {
    using namespace PageOrders;
    OrderRules rules = photos;
    if (DataSource().IsVideoSelected()) rules.own = rules.own | ofClip;
    if (GetVideoPage()) rules.own = rules.own | ofOpenClip;
    if (GetRemotePlayback()) rules.own = rules.own | ofPhotosElsewhere;
    return rules;
}

/// Orders that are not about the list of photos go to an open clip. Of the others, those about playback go to the other
/// player when that shows the photos.
Async::Task<> PhotoGalleryPage::ObeyItselfAsync(PlayerOrder::Any order) {
    using namespace PlayerOrder;
    constexpr Kinds next = Kinds::Of<SkipNext, StepForward, FastForward>();
    constexpr Kinds previous = Kinds::Of<SkipPrevious, StepBack, Rewind>();
    constexpr Kinds start = Kinds::Of<Play, TogglePlayPause>();
    constexpr Kinds stop = Kinds::Of<PlayerOrder::Stop>();
    constexpr Kinds aboutList = PageOrders::playlist | stop | Kinds::Of<SkipNext, SkipPrevious>();
    constexpr Kinds forOtherPlayer = start | stop | Kinds::Of<Pause, SetShuffle, SetRepeat>();

    PhotoGalleryPageDataSource& data = DataSource();
    auto* clip = GetVideoPage();
    if (clip && !aboutList.Has(order)) co_return co_await clip->ObeyAsync(order, MediaType::Video);
    const bool isReady = remote_ ? remote_->HasBegun() : data.IsDataLoaded();
    if (!isReady && (start | Kinds::Of<Pause>()).Has(order)) {
        data.isToPlay = start.Has(order);
        co_return;
    }
    if (start.Has(order) && data.IsVideoSelected()) co_return PlayVideo();
    const auto playback = GetRemotePlayback();
    if (stop.Has(order)) GoBack();  // which ends `remote_`, but not `playback`
    if (playback && forOtherPlayer.Has(order)) co_return co_await playback->ObeyAsync(order);

    // Only one of these applies.
    if (next.Has(order)) data.MoveNext();
    if (previous.Has(order)) data.MovePrev();
    if (const auto* entry = std::get_if<SkipTo>(&order)) data.MoveTo(entry->key);
    if (const auto* place = std::get_if<SeekTo>(&order)) OpenVideo(place->position);
    if (std::holds_alternative<Play>(order)) data.StartSlideshow();
    if (std::holds_alternative<Pause>(order)) data.PauseSlideshow();
    if (std::holds_alternative<TogglePlayPause>(order)) data.ToggleSlideshow();
}

// Clips.

PageBase* PhotoGalleryPage::GetVideoPage() const { return videoFrame_ ? videoFrame_->CurrentPage() : nullptr; }

void PhotoGalleryPage::OnAppResumed() {
    SuspendResumePage::OnAppResumed();
    if (auto* video = GetVideoPage()) video->OnAppResumed();
}

void PhotoGalleryPage::ToggleSlideshow() { LogExceptionIfFaulted(ObeyAsync(PlayerOrder::TogglePlayPause(), {})); }
void PhotoGalleryPage::Stop() { LogExceptionIfFaulted(ObeyAsync(PlayerOrder::Stop(), MediaType::Photo)); }
void PhotoGalleryPage::ChangeRepeat() {
    const PlayerOrder::SetRepeat order{NextRepeatType(DataSource().RepeatState())};
    LogExceptionIfFaulted(ObeyAsync(order, MediaType::Photo));
}

void PhotoGalleryPage::OpenVideo(std::optional<std::chrono::milliseconds> offset) {
    if (videoFrame_ || !DataSource().IsVideoSelected()) return;
    auto* data = &DataSource();
    const VideoPlayerOptions options{
        .hasPostPlay = false,
        .hasPlayQueueButton = false,
        .skipPrevious = {{[data] { return data->CanSkipPrevious(); }, [data] { data->MovePrev(); }}},
        .skipNext = {{[data] { return data->CanSkipNext(); }, [data] { data->MoveNext(); }}},
        .onEnded =
            [this, data] {
                CloseVideo();
                data->SkipNextIfPlayingSlideshow();
            },
        .item = data->GetSelectedItem()};
    const auto* music = IMusicPlayer::Current();
    if (!remote_ && music && music->IsPlaying()) isMusicInterrupted_ = true;  // by the video page
    const auto frame = Async::Make<PageFrame>(PageFrame::Role::Other);
    frame->Navigate(*NavigationHelper::ToPageType("BlankPage"));
    const QString parameter = NavigationObjects::Checkin(PlayQueuePageNavigationParams{
        .queue = data->GetPlayQueue(),
        .playbackOrigin = data->PlaybackOrigin(),
        .viewOffset = offset.value_or(0ms),
        .video = options,
    });
    frame->Navigate(*NavigationHelper::ToPageType(remote_ ? NavigationPage::RemoteVideoPlayerPage
                                                          : NavigationPage::VideoPlayerPage),
                    parameter);
    auto* video = dynamic_cast<VideoPlayerPage*>(frame->CurrentPage());
    if (video && !isInteractive_) video->Controls()->Hide();
    connect(frame.get(), &PageFrame::navigated, this, &PhotoGalleryPage::CloseVideo);  // the user went back
    connect(&frame->CurrentPage()->Chrome(), &PageChrome::titleBarChanged, this, &PhotoGalleryPage::UpdateTitleBar);
    SetProperty(videoFrame_, frame, &PhotoGalleryPage::videoFrameChanged);
    UpdateTitleBar();
}

void PhotoGalleryPage::CloseVideo() {
    const auto frame = std::exchange(videoFrame_, nullptr);
    if (!frame) return;
    frame->disconnect(this);
    frame->GoBackForGood();
    emit videoFrameChanged();
    UpdateTitleBar();
    Async::Home::Current().Post([frame] {});  // deletes the frame later, since its own page may have called this
    QMetaObject::invokeMethod(this, &PhotoGalleryPage::GoOnWithMusic, Qt::QueuedConnection);
    if (!DataSource().IsPlaying()) Interact();
}

/// Does nothing when another clip has followed at once.
void PhotoGalleryPage::GoOnWithMusic() {
    auto* music = IMusicPlayer::Current();
    if (videoFrame_ || !std::exchange(isMusicInterrupted_, false) || !music) return;
    if (music->IsOpen() && !music->IsPlaying()) music->Obey(PlayerOrder::Play());  // it may have been stopped
}

// The buttons.

void PhotoGalleryPage::ShowRelatedPhotos() {
    LogExceptionIfFaulted(NavigateSafelyAsync(NavigationPage::PhotoTagsPage, DataSource().GetSelectedItem()));
}

void PhotoGalleryPage::OpenShareMenu(const QRectF& button) {
    OpenFlyout(MakePhotoShareMenu(*this, DataSource().GetSelectedItem()), button);
}

QUrl PhotoGalleryPage::BeginSaving() {
    photoToSave_ = DataSource().GetSelectedItem();
    const QString pictures = QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);
    const QDir folder(QFileInfo::exists(pictures) ? pictures : QDir::homePath());
    return photoToSave_ ? QUrl::fromLocalFile(folder.filePath(SuggestFileName(*photoToSave_))) : QUrl();
}

void PhotoGalleryPage::Save(const QUrl& file) { LogExceptionIfFaulted(SaveAsync(file.toLocalFile())); }

void PhotoGalleryPage::AskAndSave(const QUrl& folder, const QString& name) {
    if (photoToSave_)
        LogExceptionIfFaulted(AskAndSaveAsync(QDir(folder.toLocalFile()).filePath(AddEnding(name, *photoToSave_))));
}

Async::Task<> PhotoGalleryPage::AskAndSaveAsync(QString path) {
    const QFileInfo file(path);
    const Question<bool> question{.name = "ReplaceFileDialog",
                                  .title = tr("Replace “%1”?").arg(file.fileName()),
                                  .content = tr("A file with this name already exists in this folder."),
                                  .commands = {{tr("Replace"), true}, {tr("Cancel"), false}},
                                  .defaultOutcome = false,
                                  .destructive = true};
    if (file.exists() && !co_await Dialogs::AskAsync(question)) co_return;
    co_await SaveAsync(path);
}

Async::Task<> PhotoGalleryPage::SaveAsync(QString path) {
    const auto photo = photoToSave_;
    if (!photo || isSaving_) co_return;
    SetProperty(isSaving_, true, &PhotoGalleryPage::isSavingChanged);
    const auto end = qScopeGuard([this] { SetProperty(isSaving_, false, &PhotoGalleryPage::isSavingChanged); });
    // Saving goes on when the user leaves the page.
    const auto work = SavePhotoAsync(photo, path, Dialogs::Current()->Token());
    if (co_await TryOrTellAsync(tr("Couldn’t save the photo"), work, ProgressBar()))
        Toast::Show({.content = tr("Saved as “%1”").arg(path)});
}

}  // namespace Tavu
