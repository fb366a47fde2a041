#include "RemoteControlPhotoGalleryFacet.h"

#include <Foundation/PlayQueues/RemotePlayQueueManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using Order = PlayerOrder::Any;

void RemoteControlPhotoGalleryFacet::Start(Data data) {
    const auto photo = data->GetSelectedItem();
    if (playback_ || !photo) return;
    data_ = std::move(data);
    playback_ = Async::Make<RemotePlayback>(MediaType::Photo);
    connect(playback_.get(), &RemotePlayback::changed, this, &RemoteControlPhotoGalleryFacet::OnChanged);
    connect(playback_.get(), &RemotePlayback::failureChanged, this,
            [this] { data_->SetFailure(playback_->Failure()); });
    connect(data_.get(), &PhotoGalleryPageDataSource::photoChanged, this,
            &RemoteControlPhotoGalleryFacet::OnPhotoChanged);
    connect(data_.get(), &PhotoGalleryPageDataSource::skipRequested, this, [this](int photos) {
        LogExceptionIfFaulted(
            playback_->ObeyAsync(photos > 0 ? Order(PlayerOrder::SkipNext()) : PlayerOrder::SkipPrevious()));
    });
    connect(RemotePlayQueueManager::Current(), &PlayQueueManager::playQueueChanged, this, [this](MediaType type) {
        if (type == MediaType::Photo) FollowQueue();
    });
    if (std::exchange(data_->isAttaching, true)) return OnChanged();
    hasBegun_ = false;
    shownAddress_ = photo->Address();
    LogExceptionIfFaulted(playback_->PlayMediaAsync(
        {.queue = data_->GetPlayQueue(), .item = photo, .failure = tr("Your photos could not be displayed")}));
}

void RemoteControlPhotoGalleryFacet::End() {
    pause_.reset();
    if (!playback_) return;
    std::exchange(playback_, nullptr)->End();
    data_->disconnect(this);
    RemotePlayQueueManager::Current()->disconnect(this);
}

/// Moves the player on when the user has moved on here. When the gallery follows the player, `shownAddress_` is already
/// this photo.
void RemoteControlPhotoGalleryFacet::OnPhotoChanged() {
    const auto photo = data_->GetSelectedItem();
    const QString before = std::exchange(shownAddress_, photo->Address());
    if (before == shownAddress_) return;
    const auto& photos = data_->GetPlayQueue()->GetContainer()->Children();
    const int place = data_->GetPlayQueue()->GetIndexOfItem(*photo);
    const auto isAt = [&](int neighbour) {
        return neighbour >= 0 && neighbour < std::ssize(photos) && photos[std::size_t(neighbour)]->Address() == before;
    };
    const Order order = isAt(place - 1)   ? Order(PlayerOrder::SkipNext())
                        : isAt(place + 1) ? Order(PlayerOrder::SkipPrevious())
                                          : PlayerOrder::SkipTo{shownAddress_};
    LogExceptionIfFaulted(playback_->ObeyAsync(order));
}

void RemoteControlPhotoGalleryFacet::OnChanged() {
    const TimelineData& timeline = playback_->Timeline();
    data_->SetRemote({.player = playback_->Player()->name,
                      .controllable = playback_->Controllable(),
                      .repeat = timeline.repeat.value_or(RepeatType::None),
                      .isAccessible = timeline.IsAccessible()});
    data_->ShowPlaying(playback_->IsPlaying());
    FollowStop();
    const bool isReady = hasBegun_ && playback_->IsUpToDate();
    if (isReady && std::exchange(data_->isToPlay, {}).value_or(false) && !playback_->IsPlaying())
        LogExceptionIfFaulted(playback_->ObeyAsync(PlayerOrder::Play()));
    const QString& key = timeline.key;
    if (!playback_->IsUpToDate() || key.isEmpty() || key == shownAddress_) return;
    shownAddress_ = key;  // so that the move is not sent back to the player
    data_->MoveTo(key);
    FollowQueue();
}

void RemoteControlPhotoGalleryFacet::FollowStop() {
    const auto state = playback_->Timeline().playState;
    const bool isStopped = state == TimelineState::Stopped;
    if (state && !isStopped) hasBegun_ = true;
    if (!isStopped || !hasBegun_) pause_.reset();
    else if (!pause_) LogExceptionIfFaulted(EndLaterAsync(pause_.emplace(Token()).Begin()));
}

Async::Task<> RemoteControlPhotoGalleryFacet::EndLaterAsync(std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(LongestPause, token);
    emit ended();
}

/// Shows the player's queue when it is at a photo that the gallery does not have.
void RemoteControlPhotoGalleryFacet::FollowQueue() {
    if (!playback_->IsUpToDate() || data_->GetSelectedItem()->Address() == shownAddress_) return;
    const auto queue = RemotePlayQueueManager::Current()->GetPlayQueue(MediaType::Photo);
    if (queue) data_->ShowPlayQueue(queue, shownAddress_);
}

}  // namespace Tavu
