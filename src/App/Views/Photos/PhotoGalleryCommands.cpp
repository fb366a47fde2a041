#include "PhotoGalleryPage.h"

#include <App/Views/Players/RemotePlayback.h>
#include <Net/Model/ItemTypes.h>

namespace Tavu {

using namespace TavuNet;

namespace {

bool IsForPhotos(std::optional<MediaType> type) { return Includes(type, MediaType::Photo); }
bool IsForOthers(std::optional<MediaType> type) { return !IsForPhotos(type) || type == MediaType::All; }

}  // namespace

Async::Task<> PhotoGalleryPage::PlayAsync(PlayerType type, QString origin) {
    if (IsForPhotos(type)) {
        if (const auto playback = GetRemotePlayback()) co_await playback->PlayAsync();
        else if (auto* video = GetVideoPage())
            co_await video->PlayAsync(MediaType::Video, DataSource().PlaybackOrigin());
        else if (DataSource().IsVideoSelected()) PlayVideo();
        else DataSource().StartSlideshow();
    }
    if (IsForOthers(type)) co_await PageBase::PlayAsync(type, origin);
}

Async::Task<> PhotoGalleryPage::PauseAsync(PlayerType type) {
    if (IsForPhotos(type)) {
        if (const auto playback = GetRemotePlayback()) co_await playback->PauseAsync();
        else if (auto* video = GetVideoPage()) co_await video->PauseAsync(MediaType::Video);
        else DataSource().PauseSlideshow();
    }
    if (IsForOthers(type)) co_await PageBase::PauseAsync(type);
}

Async::Task<> PhotoGalleryPage::TogglePlayPauseAsync() {
    if (auto* video = GetVideoPage()) co_await video->TogglePlayPauseAsync();
    else if (DataSource().IsVideoSelected()) PlayVideo();
    else if (const auto playback = GetRemotePlayback())
        co_await (playback->IsPlaying() ? playback->PauseAsync() : playback->PlayAsync());
    else DataSource().ToggleSlideshow();
}

/// The page is left first, and with it goes what knows the player.
Async::Task<> PhotoGalleryPage::StopAsync(PlayerType type) {
    const auto playback = GetRemotePlayback();
    if (IsForPhotos(type)) GoBack();
    if (IsForPhotos(type) && playback) co_await playback->StopAsync();
    if (IsForOthers(type)) co_await PageBase::StopAsync(type);
}

Async::Task<> PhotoGalleryPage::SkipNextAsync(PlayerType type) {
    if (IsForPhotos(type)) DataSource().MoveNext();
    if (IsForOthers(type)) co_await PageBase::SkipNextAsync(type);
}

Async::Task<> PhotoGalleryPage::SkipPreviousAsync(PlayerType type) {
    if (IsForPhotos(type)) DataSource().MovePrev();
    if (IsForOthers(type)) co_await PageBase::SkipPreviousAsync(type);
}

Async::Task<> PhotoGalleryPage::SkipToAsync(QString key, PlayerType type) {
    if (IsForPhotos(type)) DataSource().MoveTo(key);
    if (IsForOthers(type)) co_await PageBase::SkipToAsync(key, type);
}

Async::Task<> PhotoGalleryPage::StepForwardAsync(PlayerType type) {
    if (IsForPhotos(type)) {
        if (auto* video = GetVideoPage()) co_await video->StepForwardAsync(MediaType::Video);
        else DataSource().MoveNext();
    }
    if (IsForOthers(type)) co_await PageBase::StepForwardAsync(type);
}

Async::Task<> PhotoGalleryPage::StepBackAsync(PlayerType type) {
    if (IsForPhotos(type)) {
        if (auto* video = GetVideoPage()) co_await video->StepBackAsync(MediaType::Video);
        else DataSource().MovePrev();
    }
    if (IsForOthers(type)) co_await PageBase::StepBackAsync(type);
}

Async::Task<> PhotoGalleryPage::FastForwardAsync() {
    auto* video = GetVideoPage();
    return video ? video->FastForwardAsync() : SkipNextAsync({});
}

Async::Task<> PhotoGalleryPage::RewindAsync() {
    auto* video = GetVideoPage();
    return video ? video->RewindAsync() : SkipPreviousAsync({});
}

Async::Task<> PhotoGalleryPage::SeekToAsync(Time offset, PlayerType type) {
    if (!IsForPhotos(type) || !DataSource().IsVideoSelected()) co_return co_await PageBase::SeekToAsync(offset, type);
    if (auto* video = GetVideoPage()) co_await video->SeekToAsync(offset, MediaType::Video);
    else OpenVideo(offset);
}

/// Nobody expects that a clip begins because of this; the next one has it.
Async::Task<> PhotoGalleryPage::SetVolumeAsync(double level, PlayerType type) {
    auto* video = IsForPhotos(type) ? GetVideoPage() : nullptr;
    if (video) co_await video->SetVolumeAsync(level, MediaType::Video);
    if (!video || IsForOthers(type)) co_await PageBase::SetVolumeAsync(level, type);
}

Async::Task<> PhotoGalleryPage::SetShuffleAsync(ShuffleType shuffle, PlayerType type) {
    const auto playback = IsForPhotos(type) ? GetRemotePlayback() : nullptr;
    return playback ? playback->SetShuffleAsync(shuffle == ShuffleType::On) : PageBase::SetShuffleAsync(shuffle, type);
}

Async::Task<> PhotoGalleryPage::SetRepeatAsync(RepeatType repeat, PlayerType type) {
    const auto playback = IsForPhotos(type) ? GetRemotePlayback() : nullptr;
    return playback ? playback->SetRepeatAsync(repeat) : PageBase::SetRepeatAsync(repeat, type);
}

Async::Task<> PhotoGalleryPage::SetStreamIdsAsync(std::optional<int> videoStreamId, std::optional<int> audioStreamId,
                                                  std::optional<int> subtitleStreamId, PlayerType type) {
    auto* video = IsForPhotos(type) ? GetVideoPage() : nullptr;
    return video ? video->SetStreamIdsAsync(videoStreamId, audioStreamId, subtitleStreamId, MediaType::Video)
                 : PageBase::SetStreamIdsAsync(videoStreamId, audioStreamId, subtitleStreamId, type);
}

}  // namespace Tavu
