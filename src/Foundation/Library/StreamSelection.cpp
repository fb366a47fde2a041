#include "StreamSelection.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/Sync/LocalViewStateManager.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Library/StreamSelectionClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/RemoteControl/RemoteControlError.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/TavuTrace.h>

#include <map>

namespace Tavu {

using namespace TavuNet;

namespace {

/// Calls `change` for all streams of this kind in all files of the item.
template <class Change>
void ForEachStream(const TavuItem& item, TavuStreamType type, const Change& change) {
    for (const auto& media : item.Media())
        for (const auto& part : media->Parts())
            for (const auto& stream : part->Streams())
                if (stream->Type() == type) change(*stream);
}

bool KeepsChoices(const TavuItem& item) {
    const auto client = TavuClient::FromItem(item);
    const bool isOurs = client && (client->IsMultiuserServer() || IsOwnedOrInHome(client->Connection().ownership));
    return isOurs && !IsLocallySyncedItem(item);
}

Async::Task<> TellServerAsync(std::shared_ptr<TavuMedia> media, TavuStreamType type, int id, std::stop_token token) {
    StreamSelectionClient::StreamIds ids;
    (type == TavuStreamType::Audio ? ids.audio : ids.subtitle) = id;
    if (!co_await StreamSelectionClient(media).SelectStreamsAsync(ids, token))
        throw TavuErrorException(ToError(RemoteControlError::StreamNotFound));
}

Async::Task<std::shared_ptr<TavuItem>> SelectAsync(std::shared_ptr<TavuItem> item, std::shared_ptr<TavuMedia> media,
                                                   TavuStreamType type, int id, std::stop_token token) {
    if (id == GetSelectedStreamId(*media, type)) co_return item;
    const bool isKept = KeepsChoices(*item);
    if (isKept) co_await TellServerAsync(media, type, id, token);
    MarkSelectedStream(*item, *media, type, id);
    if (!isKept || item->Media().size() < 2) co_return item;
    // The server may have selected a stream of the same language in the other versions, so the item is loaded again.
    try {
        const auto container = co_await TavuClient::FromItem(*item)->GetContainerAsync(item->Address(), token);
        if (container->Children().size() != 1) co_return item;
        CopySelectedStreams(*container->Children().front(), *item, type);
        co_return container->Children().front();
    } catch (const TavuException& failure) {
        TavuTrace::Error("[StreamSelection] - Selected, but {0}", failure.what());
        co_return item;
    }
}

}  // namespace

std::shared_ptr<TavuMedia> FindMediaWithStream(const TavuItem& item, TavuStreamType type, int id) {
    for (const auto& media : item.Media()) {
        if (media->Parts().empty()) continue;
        const auto isIt = [&](const auto& stream) { return stream->Type() == type && stream->Id() == id; };
        if (id == TavuStream::NoStreamId || std::ranges::any_of(media->Parts().front()->Streams(), isIt)) return media;
    }
    return nullptr;
}

/// Applies to every file of every version, as on servers: the selected stream has the same place in each.
void MarkSelectedStream(const TavuItem& item, const TavuMedia& media, TavuStreamType type, int id) {
    std::optional<int> chosen;
    for (int place = 0; const auto& stream : media.Parts().front()->Streams()) {
        if (stream->Type() == type && stream->Id() == id) chosen = place;
        ++place;
    }
    for (const auto& version : item.Media()) {
        for (const auto& part : version->Parts()) {
            for (int place = 0; const auto& stream : part->Streams()) {
                if (stream->Type() == type) stream->SetSelected(place == chosen);
                ++place;
            }
        }
    }
}

void CopySelectedStreams(const TavuItem& from, const TavuItem& to, TavuStreamType type) {
    std::map<int, bool> selected;
    ForEachStream(from, type, [&](const TavuStream& stream) { selected[stream.Id()] = stream.IsSelected(); });
    ForEachStream(to, type, [&](TavuStream& stream) {
        if (const auto known = selected.find(stream.Id()); known != selected.end()) stream.SetSelected(known->second);
    });
}

int GetSelectedStreamId(const TavuMedia& media, TavuStreamType type) {
    const auto stream = media.Parts().empty() ? nullptr : media.Parts().front()->GetSelectedStream(type);
    return stream ? stream->Id() : TavuStream::NoStreamId;
}

Async::Task<std::shared_ptr<TavuItem>> SelectStreamAsync(std::shared_ptr<TavuItem> item,
                                                         std::shared_ptr<TavuMedia> media, TavuStreamType type, int id,
                                                         std::stop_token token) {
    std::exception_ptr failure;
    try {
        item = co_await SelectAsync(item, media, type, id, token);
    } catch (...) {
        failure = std::current_exception();
    }
    if (failure && IsOperationCanceledException(failure)) std::rethrow_exception(failure);
    emit EventManager::Current()
        -> itemStreamChanged(item, type, failure ? GetSelectedStreamId(*media, type) : id, !failure);
    if (failure) std::rethrow_exception(failure);
    co_return item;
}

Async::Task<std::shared_ptr<TavuItem>> ChooseStreamAsync(std::shared_ptr<TavuItem> item,
                                                         std::shared_ptr<TavuMedia> media, TavuStreamType type,
                                                         int id) {
    const auto chosen = co_await SelectStreamAsync(item, media, type, id);
    if (IsLocallySyncedItem(*item)) co_await LocalViewStateManager::Current()->SetStreamAsync(item, type, id);
    co_return chosen;
}

}  // namespace Tavu
