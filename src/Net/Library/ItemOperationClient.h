#pragma once

#include <Net/Http/TavuClient.h>

namespace TavuNet {

/// Carries out what a user does with one item: each operation is a request to the item's server, or to the account
/// service for an item on one of its lists, and fails when that refuses. The caller has to inform the rest of the
/// application. Any thread with an event loop.
class ItemOperationClient {
public:
    explicit ItemOperationClient(std::shared_ptr<TavuItem> item);

    /// Tries up to four times when the request fails.
    Async::Task<> MarkWatchedAsync(bool isWatched, std::stop_token token = {}) const;
    /// The same without an item.
    static Async::Task<> MarkItemWatchedAsync(TavuClient::Pointer client, QString ratingKey, bool isWatched,
                                              std::stop_token token = {});
    /// `rating` is from 0 to 10; none removes the user's rating. Afterwards the item has the new rating, too.
    Async::Task<> RateAsync(std::optional<double> rating, std::stop_token token = {}) const;
    /// `playlistId` is a friend's list of recommendations.
    Async::Task<> RecommendAsync(const QString& playlistId, const QString& message, std::stop_token token = {}) const;
    /// Deletes the item from the server's disk, or removes it from the account's list.
    Async::Task<> DeleteAsync(std::stop_token token = {}) const;
    /// Whether the item no longer exists on its server. A deletion may be refused because an earlier one, whose answer
    /// was lost, has succeeded.
    Async::Task<bool> IsGoneAsync(std::stop_token token = {}) const;

private:
    std::shared_ptr<TavuItem> item_;
};

}  // namespace TavuNet
