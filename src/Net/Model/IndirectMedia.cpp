#include "IndirectMedia.h"

#include <Net/Http/TavuClient.h>
#include <Net/TavuException.h>

namespace TavuNet {

namespace {

/// The client that resolves the media of `item`. The page that we fetch for this may only be sent to a known server,
/// not to a stranger that the item names.
TavuClient::Pointer ChooseResolver(const TavuItem& item) {
    const auto named = TavuClient::FromItem(item);
    return TavuServerManager::Published()->FindServer(named->DeviceId()) ? named : item.OriginalClient();
}

}  // namespace

Async::Task<std::shared_ptr<TavuMedia>> ResolveIndirectAsync(std::shared_ptr<TavuMedia> media, FetchContainer fetch,
                                                             std::stop_token token) {
    // A server could refer us from one indirect medium to the next for ever.
    constexpr int longestWay = 3;

    if (!media->IsIndirect()) throw TavuException("Media is not indirect");
    const auto item = media->Parent();
    if (!item) throw TavuException("Media is not part of an item");
    auto current = media;
    auto currentItem = item;
    std::shared_ptr<TavuContainer> container;
    for (int step = 0; current->IsIndirect(); ++step) {
        if (step == longestWay) throw TavuException("Indirect media lead to ever more indirect media");
        Async::ThrowIfCanceled(token);
        if (current->Parts().size() != 1) throw TavuException("Unexpected number of parts in indirect media");
        const auto part = current->Parts().front();
        container = co_await fetch(ChooseResolver(*currentItem), part->Address(), part->Get("postURL"), token);
        if (container->Children().size() != 1)
            throw TavuException("Unexpected number of items found in indirect media container");
        currentItem = container->Children().front();
        if (currentItem->Media().size() != 1) throw TavuException("Unexpected number of media found in indirect item");
        current = currentItem->Media().front();
    }

    const auto resolved = std::make_shared<TavuMedia>();
    resolved->CopyProperties(*media);
    resolved->Delete("indirect");
    for (const auto& part : current->Parts()) resolved->AddPart(part);
    item->containerProperties.CopyNewProperties(*container);
    item->ReplaceMedia(*media, resolved);
    co_return resolved;
}

Async::Task<std::shared_ptr<TavuMedia>> ResolveIndirectAsync(std::shared_ptr<TavuMedia> media, std::stop_token token) {
    const FetchContainer fetch = [](auto client, QString path, QString postUrl, std::stop_token token) {
        return client->DownloadIndirectContainerAsync(path, postUrl, token);
    };
    return ResolveIndirectAsync(media, fetch, token);
}

}  // namespace TavuNet
