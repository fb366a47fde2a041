#include "RemoteControlTarget.h"

#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/RemoteControl/TimelineMatching.h>
#include <Net/Model/ItemQueries.h>
#include <Net/RemoteControl/RemoteControlError.h>

#include <cmath>

namespace Tavu {

using namespace TavuNet;

namespace {

Async::Task<> Done() { co_return; }

Async::Task<> Refuse() {
    throw TavuErrorException(ToError(RemoteControlError::CommandNotSupportedInThisState));
    co_return;
}

/// Without music there is nothing to do, which is no failure.
Async::Task<> CommandMusicPlayer(IRemoteControlTarget::Type type = {}) {
    if (!Includes(type, MediaType::Music)) co_await Refuse();
    // TODO(music): the player of this device, or the remote one that the user has chosen, does it.
}

// What this device would play.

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
    if (timeline.item) {
        timeline.duration = timeline.item->Duration();
        timeline.position = GetActualViewOffset(*timeline.item);
    }
    return timeline;
}

TimelineData GetMusicTimelineData() {
    // TODO(music): what the music player plays.
    TimelineData timeline;
    timeline.type = MediaType::Music;
    timeline.playState = TimelineState::Stopped;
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

// Something else.

// TODO(video): play what a controller sends, be it a queue, a video, music or photos.
Async::Task<> RemoteControlTarget::PlayQueueAsync(Container, Item, std::optional<int>, std::optional<Time>) {
    return Refuse();
}
Async::Task<> RemoteControlTarget::PlayVideoAsync(Container, Item, std::optional<int>, std::optional<Time>) {
    return Refuse();
}
Async::Task<> RemoteControlTarget::PlayMusicAsync(Container, Item, std::optional<Time>) { return Refuse(); }
Async::Task<> RemoteControlTarget::DisplayPhotosAsync(Container, Item) { return Refuse(); }

Async::Task<> RemoteControlTarget::ShowDetailsAsync(Item item) {
    const auto show = [](IPageBase* page, Item item) -> Async::Task<> { co_await NavigateByItemAsync(*page, item); };
    return IsVideoPlayerPage() || IsPhotoGalleryPage() ? Done() : show(this, std::move(item));
}

// What plays.

// TODO(video): without a type, play the video that has the focus when the user wants that.
Async::Task<> RemoteControlTarget::PlayAsync(PlayerType type, QString) { return CommandMusicPlayer(type); }
Async::Task<> RemoteControlTarget::TogglePlayPauseAsync() { return CommandMusicPlayer(); }

Async::Task<> RemoteControlTarget::PauseAsync(PlayerType type) { return CommandMusicPlayer(type); }
Async::Task<> RemoteControlTarget::StopAsync(PlayerType type) { return CommandMusicPlayer(type); }
Async::Task<> RemoteControlTarget::SkipNextAsync(PlayerType type) { return CommandMusicPlayer(type); }
Async::Task<> RemoteControlTarget::SkipPreviousAsync(PlayerType type) { return CommandMusicPlayer(type); }
Async::Task<> RemoteControlTarget::SkipToAsync(QString, PlayerType type) { return CommandMusicPlayer(type); }
Async::Task<> RemoteControlTarget::StepForwardAsync(PlayerType type) { return CommandMusicPlayer(type); }
Async::Task<> RemoteControlTarget::StepBackAsync(PlayerType type) { return CommandMusicPlayer(type); }
Async::Task<> RemoteControlTarget::FastForwardAsync() { return CommandMusicPlayer(); }
Async::Task<> RemoteControlTarget::RewindAsync() { return CommandMusicPlayer(); }
Async::Task<> RemoteControlTarget::SeekToAsync(Time, PlayerType type) { return CommandMusicPlayer(type); }
Async::Task<> RemoteControlTarget::SetShuffleAsync(ShuffleType, PlayerType type) { return CommandMusicPlayer(type); }
Async::Task<> RemoteControlTarget::SetRepeatAsync(RepeatType, PlayerType type) { return CommandMusicPlayer(type); }

/// The next video begins with it.
Async::Task<> RemoteControlTarget::SetVolumeAsync(double level, PlayerType type) {
    if (type && Includes(type, MediaType::Video))
        Preferences::Current()->VideoPlayerVolume.Set(static_cast<int>(std::lround(level * 100)));
    return type == MediaType::Video ? Done() : CommandMusicPlayer(type);
}

Async::Task<> RemoteControlTarget::SetStreamIdsAsync(std::optional<int>, std::optional<int>, std::optional<int>,
                                                     PlayerType type) {
    return type == MediaType::All ? Done() : Refuse();
}

// Pages.

Async::Task<> RemoteControlTarget::BackAsync() {
    GoBack();
    return Done();
}

Async::Task<> RemoteControlTarget::HomeAsync() {
    const auto go = [](Async::Task<bool> arrival) -> Async::Task<> { co_await arrival; };
    return go(NavigateSafelyAsync(NavigationPage::Home, {}));
}

Async::Task<> RemoteControlTarget::MusicAsync() {
    if (IsMediaPlayerPage()) GoBack();
    // TODO(music): open the page of the music player when it has something to play.
    return Done();
}

// What we tell others.

TimelineDataContainer RemoteControlTarget::GetTimelineData(TimelineDataTargets targets) {
    TimelineDataContainer timelines{.location = LocationOf(*this),
                                    .video = GetVideoTimelineData(),
                                    .music = GetMusicTimelineData(),
                                    .photo = GetPhotoTimelineData()};
    if (auto* player = dynamic_cast<IMediaTimelineDataGenerator*>(this))
        if (auto playing = player->GetMediaTimelineData(targets); playing && playing->type)
            timelines.GetTimeline(*playing->type) = std::move(playing);
    return timelines;
}

}  // namespace Tavu
