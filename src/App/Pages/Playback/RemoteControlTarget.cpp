#include "RemoteControlTarget.h"

#include "BackgroundAudioElement.h"
#include "IMusicPlayer.h"
#include "RemotePlayback.h"

#include <App/Model/Items/ITavuItemDataSource.h>
#include <App/Pages/PageBase.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/ModalDialog.h>
#include <App/Window/InputMode.h>
#include <App/Window/WindowState.h>
#include <Foundation/OtherPlayers/PlayerActivity.h>
#include <Foundation/OtherPlayers/TimelineMatching.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/RemoteControl/RemoteControlError.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QGuiApplication>
#include <QQuickItem>
#include <QQuickWindow>

#include <cmath>

namespace Tavu {

using namespace TavuNet;

namespace {

Async::Task<> Done() { co_return; }

Async::Task<> Refuse() {
    throw TavuErrorException(ToError(RemoteControlError::CommandNotSupportedInThisState));
    co_return;
}

const QString controllerOrigin = QStringLiteral("companion");

/// Makes way for what a controller plays: closes the questions of the page, since nobody may be there to answer them.
/// Returns false while the page is hidden.
bool GivesWay(const PageBase& page) {
    if (page.IsCovered()) return false;
    Dialogs::Current()->CloseThoseOfPage();
    return true;
}

/// Whether somebody uses this device, or has left something open that another page would close: the page of what plays,
/// for example.
bool IsInUse(const PageBase& page) {
    const auto* music = IMusicPlayer::Current();
    if (page.IsVideoPlayerPage() || page.IsPhotoGalleryPage()) return true;
    if (page.IsMusicPlayerPage() && music && music->IsPlaying()) return true;
    const auto* popups = PopupHost::Current();
    const auto* dialogs = Dialogs::Current();
    return InputMode::IsUserPresent() || WindowState::IsMenuOpen() || (popups && popups->Top()) ||
           (dialogs && dialogs->Shown());
}

Async::Task<> End(Async::Task<bool> start) { co_await start; }

/// What the focused tile shows; null unless that is a video.
BindableBase* FindFocusedVideo() {
    const auto* window = qobject_cast<QQuickWindow*>(QGuiApplication::focusWindow());
    const QQuickItem* focused = window ? window->activeFocusItem() : nullptr;
    auto* shown = focused ? focused->property("item").value<BindableBase*>() : nullptr;
    const auto* tile = dynamic_cast<ITavuItemDataSource*>(shown);
    return tile && tile->Item() && tile->Item()->IsVideoItem() ? shown : nullptr;
}

/// With a remote control, the key for Play also plays the focused tile. Returns false when no video has the focus.
Async::Task<bool> PlayFocusedItemAsync(PageBase& page, QString origin) {
    BindableBase* tile = Preferences::Current()->RemoteControlPlayItems() ? FindFocusedVideo() : nullptr;
    if (!tile) co_return false;
    page.SetSelectedItem(tile);
    const auto item = dynamic_cast<ITavuItemDataSource*>(tile)->Item();
    const bool isHome = page.Kind() == NavigationPage::Home;
    co_return co_await (isHome ? PlayOnDeckVideoAsync(page, item, origin)
                               : PlaySingleVideoAsync(page, item, {}, origin));
}

/// Stores the volume for the next video. That one has its sound also when somebody has muted this player from afar.
void KeepVideoVolume(double level) {
    if (level > 0) Preferences::Current()->VideoPlayerVolume.Set(static_cast<int>(std::lround(level * 100)));
}

/// Carries out an order for the video that the selected player has open while its page is closed here.
Async::Task<> ObeyWithVideoElsewhereAsync(PlayerOrder::Any order) {
    // Of a film in several files, players seek only in the one that plays.
    if (std::holds_alternative<PlayerOrder::SeekTo>(order) && TimelineOnPlayer(MediaType::Video).partIndex) co_return;
    const auto playback = Async::Make<RemotePlayback>(MediaType::Video);
    co_await playback->ObeyAsync(order);
}

/// Carries out an order that the page does not take, with the music or with a video on the selected player. When
/// nothing is open there is nothing to do, which is no failure.
Async::Task<> ObeyBehindPageAsync(PageBase& page, PlayerOrder::Any order, IRemoteControlTarget::Type type) {
    const auto* play = std::get_if<PlayerOrder::Play>(&order);
    if (!type && (play || std::holds_alternative<PlayerOrder::TogglePlayPause>(order)))
        if (co_await PlayFocusedItemAsync(page, play ? play->origin : QStringLiteral("nowplaying"))) co_return;
    const bool isOnPage = page.IsMusicPlayerPage();
    auto* music = !isOnPage                    ? IMusicPlayer::GetHeard()
                  : page.IsRemoteControlPage() ? IMusicPlayer::Get()
                                               : IMusicPlayer::Current();
    const bool isForMusic = isOnPage || (music && music->IsPlaying());
    const bool isForVideo = type ? type == MediaType::Video : !isForMusic;
    if (isForVideo && FindOpenOnPlayer() == MediaType::Video) co_return co_await ObeyWithVideoElsewhereAsync(order);
    if (const auto* volume = std::get_if<PlayerOrder::SetVolume>(&order)) {
        auto* theme = BackgroundAudioElement::Current();  // a show's theme music, which people want quieter
        if (theme && theme->IsPlaying() && Includes(type, MediaType::Music)) co_return theme->SetVolume(volume->level);
        if (type && Includes(type, MediaType::Video)) KeepVideoVolume(volume->level);
        if (type == MediaType::Video) co_return;
    }
    const bool isAboutStreams = std::holds_alternative<PlayerOrder::SetStreams>(order);
    if (isAboutStreams && type == MediaType::All) co_return;
    if (isAboutStreams || !Includes(type, MediaType::Music)) co_return co_await Refuse();
    if (music && music->IsAvailable()) music->Obey(order);
}

Async::Task<> RouteAsync(PageBase& page, PlayerOrder::Any order, IRemoteControlTarget::Type type) {
    using Taker = OrderRules::Taker;
    const Taker taker = page.Rules().Find(order, type);
    if (taker == Taker::Page || taker == Taker::Both) co_await page.ObeyItselfAsync(order);
    if (taker == Taker::Music || taker == Taker::Both) co_await ObeyBehindPageAsync(page, order, type);
}

// Timelines of what this device would play next.

TimelineData MakeTimeline(MediaType type, PlayerControllable controllable) {
    const auto queue = ApplicationPlayQueueManager::Current()->GetPlayQueue(type);
    auto timeline = TimelineData::FromItem(queue ? queue->SelectedItem() : nullptr);
    timeline.type = type;
    timeline.playState = TimelineState::Stopped;
    timeline.controllable = controllable;
    if (queue) SetPlayQueueData(timeline, *queue);
    return timeline;
}

TimelineData GetVideoTimelineData() {
    auto timeline = MakeTimeline(MediaType::Video, PlayerControl::Volume);
    timeline.volume = Preferences::Current()->VideoPlayerVolume() / 100.0;
    if (ApplicationPlayQueueManager::Current()->GetPlayQueue(MediaType::Video))
        *timeline.controllable |= PlayerControl::PlayPause;
    return timeline;
}

TimelineData GetPhotoTimelineData() {
    return MakeTimeline(MediaType::Photo,
                        PlayerControl::PlayPause | PlayerControl::SkipNext | PlayerControl::SkipPrevious);
}

PlayerLocation LocationOf(const IPageBase& page) {
    if (page.IsVideoPlayerPage()) return PlayerLocation::FullScreenVideo;
    if (page.IsMusicPlayerPage()) return PlayerLocation::FullScreenMusic;
    if (page.IsPhotoGalleryPage()) return PlayerLocation::FullScreenPhoto;
    return PlayerLocation::Navigation;
}

}  // namespace

// Orders to play or show something.

Async::Task<> RemoteControlTarget::PlayQueueAsync(Container container, Item current, MediaType type,
                                                  std::optional<int> mediaIndex, std::optional<Time> offset) {
    if (!current) return Done();
    if (!GivesWay(ThisPage())) return Refuse();
    const auto& entries = container->Children();
    const auto isMeant = [&](const Item& entry) { return entry->Get("ratingKey") == current->Get("ratingKey"); };
    if (const auto entry = std::ranges::find_if(entries, isMeant); entry != entries.end())
        container->Set("playQueueSelectedItemID", (*entry)->Get("playQueueItemID"));
    auto* manager = ApplicationPlayQueueManager::Current();
    manager->ResetCurrentPlayQueue(type);
    const auto queue = std::make_shared<PlayQueue>(container, type, PlayQueue::Origin());
    manager->SetCurrentPlayQueue(queue);
    return End(PlayPlayQueueAsync(
        ThisPage(),
        {.queue = queue, .playbackOrigin = controllerOrigin, .mediaIndex = mediaIndex, .viewOffset = offset}, current,
        PagePlayMediaFlag::Quiet));
}

/// Does not wait for the end: the user may have questions to answer, and the controller does not wait for that.
Async::Task<> RemoteControlTarget::PlayVideoAsync(Container container, Item item, std::optional<int> mediaIndex,
                                                  std::optional<Time> offset) {
    if (!GivesWay(ThisPage())) return Refuse();
    if (item->IsVideoItem())
        LogExceptionIfFaulted(PlayMediaAsync(ThisPage(),
                                             {.container = container,
                                              .selectedItem = item,
                                              .origin = controllerOrigin,
                                              .mediaIndex = mediaIndex,
                                              .offset = offset},
                                             PagePlayMediaFlag::FromOutside));
    return Done();
}

Async::Task<> RemoteControlTarget::PlayMusicAsync(Container container, Item current, std::optional<Time> offset) {
    if (!current || !current->IsMusicItem() || !GivesWay(ThisPage())) return Refuse();
    LogExceptionIfFaulted(PlayMediaAsync(
        ThisPage(), {.container = container, .selectedItem = current, .origin = controllerOrigin, .offset = offset},
        PagePlayMediaFlag::FromOutside));
    return Done();
}

Async::Task<> RemoteControlTarget::DisplayPhotosAsync(Container container, Item current) {
    if (!GivesWay(ThisPage())) return Refuse();
    if (!current || !(current->IsPhotoItem() || current->IsVideoItem())) return Done();
    return End(PlayMediaAsync(
        ThisPage(),
        {.container = container, .selectedItem = current, .origin = controllerOrigin, .queueType = MediaType::Photo},
        PagePlayMediaFlag::FromOutside));
}

Async::Task<> RemoteControlTarget::ShowDetailsAsync(Item item) {
    const auto show = [](IPageBase* page, Item item) -> Async::Task<> { co_await NavigateByItemAsync(*page, item); };
    if (IsInUse(ThisPage())) return Done();
    if (IsMusicPlayerPage() || IsRemoteControlPage()) GoBack();  // the details take its place
    return show(this, std::move(item));
}

// Control of what plays.

Async::Task<> RemoteControlTarget::ObeyAsync(PlayerOrder::Any order, PlayerType type) {
    return RouteAsync(ThisPage(), std::move(order), type);
}

Async::Task<> RemoteControlTarget::ObeyItselfAsync(PlayerOrder::Any) { return Refuse(); }

// Navigation.

Async::Task<> RemoteControlTarget::BackAsync() {
    GoBack();
    return Done();
}

Async::Task<> RemoteControlTarget::HomeAsync() {
    const auto go = [](Async::Task<bool> arrival) -> Async::Task<> { co_await arrival; };
    return go(NavigateSafelyAsync(NavigationPage::Home, {}));
}

Async::Task<> RemoteControlTarget::MusicAsync() {
    const auto* player = IMusicPlayer::Get();
    if (player && player->IsAvailable())
        return End(OpenInPlaceOfPlayerAsync(ThisPage(), NavigationPage::MusicPlayerPage, {}));
    if (IsMediaPlayerPage()) GoBack();
    return Done();
}

// What controllers are told about this device.

TimelineDataContainer RemoteControlTarget::GetTimelineData(TimelineDataTargets targets) {
    TimelineDataContainer timelines{.location = LocationOf(*this),
                                    .video = GetVideoTimelineData(),
                                    .music = TimelineData(),
                                    .photo = GetPhotoTimelineData()};
    timelines.music->type = MediaType::Music;
    timelines.music->playState = TimelineState::Stopped;
    if (const auto* music = IMusicPlayer::Current()) timelines.music = music->GetMediaTimelineData(targets);
    if (auto* player = dynamic_cast<IMediaTimelineDataGenerator*>(this))
        if (auto playing = player->GetMediaTimelineData(targets); playing && playing->type)
            timelines.GetTimeline(*playing->type) = std::move(playing);
    return timelines;
}

}  // namespace Tavu
