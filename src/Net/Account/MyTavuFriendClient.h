#pragma once

#include "MyTavuClientBase.h"

namespace TavuNet {

/// The signed-in user's friends, and the invitations to become one, in both directions. The requests name people by
/// their "id" on these lists.
class MyTavuFriendClient : public MyTavuClientBase {
public:
    using People = std::vector<std::shared_ptr<TavuItem>>;

    using MyTavuClientBase::MyTavuClientBase;

    /// Without restricted users, who cannot have friends.
    Async::Task<People> GetFriendsAsync(std::stop_token token = {}) const;
    Async::Task<People> GetFriendRequestsAsync(std::stop_token token = {}) const;
    Async::Task<People> GetSentFriendRequestsAsync(std::stop_token token = {}) const;

    // The following take no stop token: after a cancellation, the caller would not know whether the service has acted.

    /// `username` may also be an e-mail address.
    Async::Task<> SendFriendRequestAsync(const QString& username) const;
    Async::Task<> AcceptFriendRequestAsync(const QString& requestId) const;
    Async::Task<> RejectFriendRequestAsync(const QString& requestId) const;
    Async::Task<> CancelSentFriendRequestAsync(const QString& requestId) const;
    Async::Task<> DeleteFriendAsync(const QString& friendId) const;
};

}  // namespace TavuNet
