#include "StreamCommands.h"

#include <App/Model/Items/Streams.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/RemoteControl/RemoteControlError.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

namespace {

bool HasStream(const TavuMedia& media, TavuStreamType type, const std::optional<int>& id) {
    const bool isNone = id == TavuStream::NoStreamId && type == TavuStreamType::Subtitle;
    return !id || isNone || std::ranges::count(GetStreams(media, type), *id, &TavuStream::Id);
}

}  // namespace

Async::Task<> ChangeStreamAsync(PlayedFilm* film, TavuStreamType type, int id, std::stop_token) {
    const auto data = film->Screen().data;
    QString failure;
    try {
        if (!film->IsOver()) co_return co_await film->SelectStreamAsync(type, id);
    } catch (const TavuException&) {
        failure = FailureText();
    }
    data->OnStreamsChanged();
    if (!failure.isEmpty()) co_await ShowSimpleDialogAsync(QObject::tr("Error"), failure, UntilNextPlayRequest());
}

Async::Task<> SetStreamIdsAsync(PlayedFilm* film, StreamSelectionClient::StreamIds ids, std::stop_token token) {
    const auto data = film->Screen().data;
    if (!data->CanSetStreams() || !data->GetMedia())
        throw TavuErrorException(ToError(RemoteControlError::CommandNotSupportedInThisState));
    const StreamSelectionClient client(data->GetMedia());
    const auto selected = client.GetSelectedStreamIds();
    const auto isSelected = [](const std::optional<int>& wanted, const std::optional<int>& present) {
        return !wanted || wanted == present;
    };
    const bool isVideoSelected = isSelected(ids.video, selected.video);
    if (isVideoSelected && isSelected(ids.audio, selected.audio) && isSelected(ids.subtitle, selected.subtitle))
        co_return;
    if (const auto item = data->GetMedia()->Parent(); item && IsOnThisDevice(*item)) {
        if (!isVideoSelected || !HasStream(*data->GetMedia(), TavuStreamType::Audio, ids.audio) ||
            !HasStream(*data->GetMedia(), TavuStreamType::Subtitle, ids.subtitle))
            throw TavuErrorException(ToError(RemoteControlError::StreamNotFound));
        if (ids.audio) co_await film->SelectStreamAsync(TavuStreamType::Audio, *ids.audio);
        if (ids.subtitle) co_await film->SelectStreamAsync(TavuStreamType::Subtitle, *ids.subtitle);
        co_return data->OnStreamsChanged();
    }
    bool isAccepted = false;
    try {
        isAccepted = co_await client.SelectStreamsAsync(ids, token);
    } catch (const TavuException&) {
        videoLog.Failed("setting streams on item {0}", data->GetItem()->AbsoluteUrl());
        throw TavuErrorException(ToError(RemoteControlError::TavuMediaServerFailure));
    }
    if (!isAccepted) throw TavuErrorException(ToError(RemoteControlError::StreamNotFound));
    if (!data->GetItem()->IsMediaSynthesized()) co_await data->ReloadItemAsync(token);
    auto* events = EventManager::Current();
    if (ids.audio) emit events->itemStreamChanged(data->GetItem(), TavuStreamType::Audio, *ids.audio, true);
    if (ids.subtitle) emit events->itemStreamChanged(data->GetItem(), TavuStreamType::Subtitle, *ids.subtitle, true);
    film->Restart("streams");
}

}  // namespace Tavu
