#pragma once

#include "TavuContainer.h"

namespace TavuNet {

/// The request that `ResolveIndirectAsync` makes: fetches `postUrl` and posts the result to `path`. Without a `postUrl`
/// it is a plain GET request for `path`.
using FetchContainer = std::function<Async::Task<std::shared_ptr<TavuContainer>>(
    std::shared_ptr<const TavuClient> client, QString path, QString postUrl, std::stop_token token)>;

/// Channels may send indirect media, which only contain the address of the real ones, or of further indirect ones.
/// Follows these addresses, replaces `media` in its item by the real media, and returns them.
Async::Task<std::shared_ptr<TavuMedia>> ResolveIndirectAsync(std::shared_ptr<TavuMedia> media, FetchContainer fetch,
                                                             std::stop_token token);
/// The same with real requests to the servers.
Async::Task<std::shared_ptr<TavuMedia>> ResolveIndirectAsync(std::shared_ptr<TavuMedia> media,
                                                             std::stop_token token = {});

}  // namespace TavuNet
