#include "VideoPlayerPage.h"

#include "VideoMediaControls.h"

#include <App/Pages/Commands/ShareMenu.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Views/PlayQueues/PlayQueuePopup.h>
#include <App/Views/Players/PlayersCommand.h>
#include <App/Views/Video/Playback/MpvVideoPlayer.h>
#include <App/Window/AutoHideCursor.h>
#include <App/Window/WindowState.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QKeyEvent>
#include <QScopedValueRollback>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr std::chrono::milliseconds PostPlayCountdown = std::chrono::seconds(10);
const QString postPlayOrigin = QStringLiteral("postplay");

/// Whether the key moves the keyboard focus or presses the focused control.
bool IsForControls(int key) {
    switch (key) {
        case Qt::Key_Left:
        case Qt::Key_Right:
        case Qt::Key_Up:
        case Qt::Key_Down:
        case Qt::Key_Tab:
        case Qt::Key_Return:
        case Qt::Key_Enter: return true;
        default: return false;
    }
}

}  // namespace

VideoPlayerPage::VideoPlayerPage() : VideoPlayerPage([] { return MpvVideoPlayer::Make(); }) {}

VideoPlayerPage::VideoPlayerPage(VideoPlayerFacet::MakePlayer makePlayer)
    : facet_(Async::Make<VideoPlayerFacet>(std::move(makePlayer))),
      controls_(Async::Make<VideoPlayerInteractiveViewModel>(facet_)),
      players_(PlayersCommand::Make(*this)) {
    AddFacet(facet_);
    AddFacet(Async::Make<VideoMediaControls>());
    Chrome().SetMenuState(PageChrome::MenuState::Hidden);
    Chrome().SetTitleBar(PageChrome::TitleBar::OnPage);
    connect(controls_.get(), &VideoPlayerInteractiveViewModel::isInteractiveChanged, this, [this] {
        Chrome().SetTitleBar(controls_->IsInteractive() ? PageChrome::TitleBar::OnPage : PageChrome::TitleBar::Away);
        HidePointer(IsInPage() && !controls_->IsInteractive());
    });
}

MetricsRecord VideoPlayerPage::GetMetricsPageProperties() const {
    const auto& item = DataSource().GetItem();
    return {{"page", "player"}, {"type", item ? ToMetricsType(*item) : QString()}};
}

void VideoPlayerPage::RegisterPageScope(Async::Scope& scope) {
    SuspendResumePage::RegisterPageScope(scope);
    connect(PopupHost::Current(), &PopupHost::changed, scope.Context(), [this] { emit isPopupOpenChanged(); });
    if (const auto* pointer = AutoHideCursorApplicationBehavior::Current())
        connect(pointer, &AutoHideCursorApplicationBehavior::pointerUsed, scope.Context(),
                [this] { controls_->Interact(); });
}

void VideoPlayerPage::OnNavigatedFrom(NavigationMode mode) {
    SuspendResumePage::OnNavigatedFrom(mode);
    chosen_.reset();
    countdown_.End();
    HidePointer(false);
}

void VideoPlayerPage::HidePointer(bool isHidden) {
    if (auto* pointer = AutoHideCursorApplicationBehavior::Current())
        pointer->SetAutoHideMouseCursorPageOverride(isHidden);
}

Async::Task<> VideoPlayerPage::ObeyItselfAsync(PlayerOrder::Any order) {
    // The next item is not to begin by itself for somebody who wants a pause.
    if (std::holds_alternative<PlayerOrder::Pause>(order) && DataSource().IsPostPlayShowing())
        DataSource().PostPlay()->StopCountdown();
    co_await facet_->ObeyAsync(order);
    if (std::holds_alternative<PlayerOrder::Stop>(order)) GoBack();
}

bool VideoPlayerPage::OnBackPress() {
    // The next item is not to begin by itself for somebody who wants to leave, but has only left full screen so far.
    if (DataSource().IsPostPlayShowing()) DataSource().PostPlay()->StopCountdown();
    return WindowState::TakeStepBack() || SuspendResumePage::OnBackPress();
}

/// While the controls are hidden, a key that is meant for them only makes them appear.
bool VideoPlayerPage::OnAcceleratorKeyActivated(const QKeyEvent& event) {
    if (event.type() != QEvent::KeyPress || DataSource().IsPostPlayShowing()) return false;
    const bool wereHidden = !controls_->IsInteractive();
    const QScopedValueRollback seeking(isCalledToSeek_, event.key() == Qt::Key_Left || event.key() == Qt::Key_Right);
    controls_->Interact();
    return wereHidden && IsForControls(event.key());
}

void VideoPlayerPage::OpenPlayQueue(QPointF place) {
    const auto popup = Async::Make<PlayQueuePopup>(*this);
    popup->buttonOriginPoint = place;
    popup->verticalPosition = ModalDialogBase::VerticalPosition::AboveButton;
    popup->horizontalPosition = ModalDialogBase::HorizontalPosition::LeftOfButton;
    const auto show = [this, list = popup->List()] {
        const auto& item = DataSource().GetItem();
        list->Follow(item ? item->PlayQueueItemId() : std::nullopt);
        list->SetSounding(controls_->IsSounding());
    };
    connect(controls_.get(), &VideoPlayerInteractiveViewModel::propertiesChanged, popup.get(), show);
    show();
    LogExceptionIfFaulted(popup->ShowAsync(PageScope().Token()));
}

void VideoPlayerPage::Share(const QRectF& place) {
    const auto& item = DataSource().GetItem();
    // For a video in a photo album the current page is that of the album, which contains this one.
    auto* shown = dynamic_cast<PageBase*>(PageNavigation::Current());
    if (!item || !shown) return;
    shown->OpenFlyout(MakeShareMenu(ShareData(*item)), place);
    SetProperty(isSharing_, true, &VideoPlayerPage::isSharingChanged);
    connect(shown->Chrome().Flyout().get(), &TavuMenuFlyout::closed, this,
            [this] { SetProperty(isSharing_, false, &VideoPlayerPage::isSharingChanged); });
}

// The post-play screen.

void VideoPlayerPage::ChoosePostPlayItem(PostPlayItem* item) {
    DataSource().OnChosenAfterPlay();
    HidePostPlay(item);
}

int VideoPlayerPage::StartPostPlayCountdown() {
    LogExceptionIfFaulted(CountDownAsync(countdown_.Begin()));
    return int(PostPlayCountdown.count());
}

Async::Task<> VideoPlayerPage::CountDownAsync(std::stop_token token) {
    const std::stop_token sleep = AppLifetimeStatus::Current()->CancellationToken();
    co_await Async::Clock::Current().DelayAsync(PostPlayCountdown, token);
    if (sleep.stop_requested()) co_return;  // the machine has slept, and the user may not be back yet
    HidePostPlay(DataSource().PostPlay()->NextItem());
}

void VideoPlayerPage::HidePostPlay(const PostPlayItem* chosen) {
    PostPlayDataSource& postPlay = *DataSource().PostPlay();
    if (chosen) chosen_ = {chosen->Item(), chosen == postPlay.NextItem() || chosen == postPlay.PreviousItem()};
    postPlay.Hide();
}

void VideoPlayerPage::OnPostPlayHidden() {
    const auto choice = std::exchange(chosen_, {});
    if (!choice) return;
    if (choice->isOfQueue) facet_->PlayItem(choice->item, postPlayOrigin);
    else LogExceptionIfFaulted(PlayRelatedAsync(choice->item));
}

/// When the item cannot be played, the post-play screen comes back.
Async::Task<> VideoPlayerPage::PlayRelatedAsync(std::shared_ptr<TavuItem> item) {
    const bool isStarted = co_await PlayOnDeckVideoAsync(*this, item, postPlayOrigin);
    if (!isStarted && IsInPage() && DataSource().PostPlay()) DataSource().ShowPostPlay();
}

}  // namespace Tavu
