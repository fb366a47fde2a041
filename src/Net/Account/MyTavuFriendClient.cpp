#include "MyTavuFriendClient.h"

#include <Net/Http/Paths.h>
#include <Net/Http/QueryString.h>
#include <Net/Library/ExpectSuccess.h>
#include <Net/Model/TavuContainer.h>

namespace TavuNet {

namespace {

using People = MyTavuFriendClient::People;

Async::Task<People> GetPeople(MyTavuClientBase service, QString path, std::stop_token token) {
    const QString accessToken = TavuServerManager::Published()->MyTavuAccount().accessToken;
    co_return (co_await service.GetOwnContainerAsync(accessToken, path, token))->Children();
}

Async::Task<People> GetFriends(MyTavuClientBase service, std::stop_token token) {
    People people = co_await GetPeople(service, "/api/users", token);
    std::erase_if(people, [](const auto& person) { return person->GetBoolean("restricted"); });
    co_return people;
}

Async::Task<> PerformFriendAction(MyTavuClientBase service, HttpVerb verb, QString path) {
    const auto client = service.MakeClient(TavuServerManager::Published()->MyTavuAccount().accessToken);
    co_await ExpectSuccess(client->SendAsync(verb, path), {});
}

}  // namespace

Async::Task<People> MyTavuFriendClient::GetFriendsAsync(std::stop_token token) const {
    return GetFriends(*this, std::move(token));
}

Async::Task<People> MyTavuFriendClient::GetFriendRequestsAsync(std::stop_token token) const {
    return GetPeople(*this, "/api/friends/requests", std::move(token));
}

Async::Task<People> MyTavuFriendClient::GetSentFriendRequestsAsync(std::stop_token token) const {
    return GetPeople(*this, "/api/friends/requested", std::move(token));
}

Async::Task<> MyTavuFriendClient::SendFriendRequestAsync(const QString& username) const {
    return PerformFriendAction(*this, HttpVerb::Post,
                               "/api/friends" + QueryStringBuilder{{"user", username}}.ToString());
}

Async::Task<> MyTavuFriendClient::AcceptFriendRequestAsync(const QString& requestId) const {
    return PerformFriendAction(*this, HttpVerb::Put, "/api/friends/requests/" + ToPathSegment(requestId));
}

Async::Task<> MyTavuFriendClient::RejectFriendRequestAsync(const QString& requestId) const {
    return PerformFriendAction(*this, HttpVerb::Delete, "/api/friends/requests/" + ToPathSegment(requestId));
}

Async::Task<> MyTavuFriendClient::CancelSentFriendRequestAsync(const QString& requestId) const {
    return PerformFriendAction(*this, HttpVerb::Delete, "/api/friends/requested/" + ToPathSegment(requestId));
}

Async::Task<> MyTavuFriendClient::DeleteFriendAsync(const QString& friendId) const {
    return PerformFriendAction(*this, HttpVerb::Delete, "/api/friends/" + ToPathSegment(friendId));
}

}  // namespace TavuNet
