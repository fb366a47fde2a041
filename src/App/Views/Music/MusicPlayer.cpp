#include "MusicPlayer.h"

#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

MusicPlayer::MusicPlayer(Place place) : IMusicPlayer(place) {
    dataSource_ = Async::Make<MusicPlayerPageDataSource>();
    connect(dataSource_.get(), &MusicPlayerPageDataSource::playRequested, this,
            [this](const auto& parameter) { TavuNet::LogExceptionIfFaulted(ChangeCurrentItemAsync(parameter)); });
}

std::shared_ptr<MusicPlayer> MusicPlayer::Get() {
    auto* player = static_cast<MusicPlayer*>(IMusicPlayer::Get());
    return player ? std::shared_ptr<MusicPlayer>(std::const_pointer_cast<void>(player->KeepAlive()), player) : nullptr;
}

PlayQueuePageNavigationParams MusicPlayer::GetPlaying() const {
    return {.queue = dataSource_->CurrentQueue(),
            .viewOffset = GetMediaTimelineData(TimelineDataTarget::Controller).position};
}

}  // namespace Tavu
