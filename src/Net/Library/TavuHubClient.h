#pragma once

#include <Net/Http/TavuClient.h>

namespace TavuNet {
struct TavuContainerState;
}

/// Loads hubs: the rows that a server compiles for the user, like "Continue watching" and "Recently added".
namespace TavuNet::TavuHubClient {

/// "/hubs?count=40&includeEmpty=0&includeTrailers=0&onlyTransient=1"
QString GetHomeRequestUrl(bool onlyTransient);
QString GetSectionRequestUrl(const QString& sectionId);

/// With `onlyTransient`, the server leaves out rows that do not change with every film that is watched.
Async::Task<std::shared_ptr<TavuContainer>> DownloadHomeAsync(TavuClient::Pointer client, bool onlyTransient,
                                                              std::stop_token token);
Async::Task<std::shared_ptr<TavuContainer>> DownloadSectionAsync(TavuClient::Pointer client, QString sectionId,
                                                                 std::stop_token token);

/// Restores the result of such a request from its saved state. Null when the server is no longer known.
std::shared_ptr<TavuContainer> Restore(const TavuContainerState& state);

}  // namespace TavuNet::TavuHubClient
