#pragma once

#include <Net/Http/TavuClient.h>

namespace TavuNet {
struct TavuContainerState;
}

/// The rows that a server puts together for the user: what to go on with, what is new.
namespace TavuNet::TavuHubClient {

/// "/hubs?count=40&includeEmpty=0&includeTrailers=0&onlyTransient=1"
QString GetHomeRequestUrl(bool onlyTransient);
QString GetSectionRequestUrl(const QString& sectionId);

/// `onlyTransient` leaves out the rows that do not change with every film.
Async::Task<std::shared_ptr<TavuContainer>> DownloadHomeAsync(TavuClient::Pointer client, bool onlyTransient,
                                                              std::stop_token token);
Async::Task<std::shared_ptr<TavuContainer>> DownloadSectionAsync(TavuClient::Pointer client, QString sectionId,
                                                                 std::stop_token token);

/// What one of these has brought, from its saved state. Null when nobody knows the server any more.
std::shared_ptr<TavuContainer> Restore(const TavuContainerState& state);

}  // namespace TavuNet::TavuHubClient
