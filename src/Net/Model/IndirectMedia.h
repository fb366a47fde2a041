#pragma once

#include "TavuContainer.h"

namespace TavuNet {

/// How `ResolveIndirectAsync` asks a server: `postUrl` is fetched first, and what comes back is posted to `path`;
/// empty, it is a plain question.
using FetchContainer = std::function<Async::Task<std::shared_ptr<TavuContainer>>(
    std::shared_ptr<const TavuClient> client, QString path, QString postUrl, std::stop_token token)>;

/// Some media of channels only tell an address that leads to the real ones, maybe over others. Follows it, puts the
/// media found there in the place of `media` in its item, and returns them.
Async::Task<std::shared_ptr<TavuMedia>> ResolveIndirectAsync(std::shared_ptr<TavuMedia> media, FetchContainer fetch,
                                                             std::stop_token token);
/// The same, asking the servers themselves.
Async::Task<std::shared_ptr<TavuMedia>> ResolveIndirectAsync(std::shared_ptr<TavuMedia> media,
                                                             std::stop_token token = {});

}  // namespace TavuNet
