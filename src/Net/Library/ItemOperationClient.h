#pragma once

#include <Net/Http/TavuClient.h>

namespace TavuNet {

/// What a user does with one item: each operation tells the server that the item came from, or the account service when
/// it is on one of the account's lists, and fails when that refuses. Nobody else is told; that is the caller's work.
/// Any thread with an event loop.
class ItemOperationClient {
public:
    explicit ItemOperationClient(std::shared_ptr<TavuItem> item);

    /// A server that does not answer well is asked four times.
    Async::Task<> MarkWatchedAsync(bool isWatched, std::stop_token token = {}) const;
    /// For those who have no item.
    static Async::Task<> MarkItemWatchedAsync(TavuClient::Pointer client, QString ratingKey, bool isWatched,
                                              std::stop_token token = {});
    /// From 0 to 10; none takes the rating back. The item has it afterwards.
    Async::Task<> RateAsync(std::optional<double> rating, std::stop_token token = {}) const;
    /// `playlistId` is a friend's list of recommendations.
    Async::Task<> RecommendAsync(const QString& playlistId, const QString& message, std::stop_token token = {}) const;
    /// From the server's disk, or from the account's list.
    Async::Task<> DeleteAsync(std::stop_token token = {}) const;
    /// Whether its server knows it no more. A refused deletion may mean that it was gone before, by an order whose
    /// answer was lost.
    Async::Task<bool> IsGoneAsync(std::stop_token token = {}) const;

private:
    std::shared_ptr<TavuItem> item_;
};

}  // namespace TavuNet
