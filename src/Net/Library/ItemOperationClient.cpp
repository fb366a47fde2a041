#include "ItemOperationClient.h"

#include "ExpectSuccess.h"

#include <Async/Clock.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Model/TavuItem.h>
#include <Net/Services/Resources.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>

namespace TavuNet {

namespace {

using namespace std::chrono_literals;

using Item = std::shared_ptr<TavuItem>;

/// Returns the identifier, and fails with the text resource `failure` when it is empty.
QString Expect(const QString& identifier, const char* failure) {
    if (identifier.isEmpty()) throw TavuException(Resources::GetString(failure));
    return identifier;
}

/// The same for a segment of a path, where identifiers like ".." fail, too: they would lead to another path.
QString ExpectPathSegment(const QString& identifier, const char* failure) {
    try {
        return ToPathSegment(identifier);
    } catch (const std::invalid_argument&) {
        throw TavuException(Resources::GetString(failure));
    }
}

QString ExpectWatchable(const QString& ratingKey, bool isWatched) {
    return Expect(ratingKey, isWatched ? "ItemCannotBeMarkedWatched" : "ItemCannotBeMarkedUnwatched");
}

TavuClient::Pointer GetAccountClient() {
    const auto client = TavuClient::FromMyTavuAccessToken();
    if (!client) throw TavuException(Resources::GetString("UserNotSignedIn"));
    return client;
}

/// The client for requests about the item. An item from a list of the account service may still have an old token, so
/// these use the present one.
TavuClient::Pointer GetClient(const TavuItem& item) {
    const auto client = TavuClient::FromItem(item);
    return client->IsMyTavu() ? GetAccountClient() : client;
}

/// The address of an operation, like "/:/rate?…". Its "identifier" says whether a library or a list of the account
/// service is meant.
QString GetAddress(const TavuClient& client, const char* operation, QueryStringBuilder query) {
    const std::string_view identifier = client.IsMyTavu() ? MyTavuIdentifier : LibraryIdentifier;
    query.Set("identifier", QString::fromLatin1(identifier.data(), qsizetype(identifier.size())));
    return (client.IsMyTavu() ? "/tms/:/" : "/:/") + QString::fromLatin1(operation) + query.ToString();
}

Async::Task<> MarkWatched(Item item, bool isWatched, std::stop_token token) {
    const QString ratingKey = ExpectWatchable(item->Get("ratingKey"), isWatched);
    co_await ItemOperationClient::MarkItemWatchedAsync(GetClient(*item), ratingKey, isWatched, token);
}

Async::Task<> Rate(Item item, std::optional<double> rating, std::stop_token token) {
    const QString ratingKey = Expect(item->Get("ratingKey"), "ItemCannotBeRated");
    if (!item->CanRate()) throw TavuException(Resources::GetString("ItemCannotBeRated"));
    const auto client = GetClient(*item);
    const QString value = QString::number(rating.value_or(0), 'g', 15);
    const QString address = GetAddress(*client, "rate", {{"key", ratingKey}, {"rating", value}});
    co_await ExpectSuccess(client->GetAsync(address, token), token);
    item->SetRating(rating);
}

Async::Task<> Recommend(Item item, QString playlistId, QString message, std::stop_token token) {
    QueryStringBuilder body{{"url", Expect(item->Get("ratingKey"), "ItemCannotBeRecommended")}};
    if (!message.isEmpty()) body.Set("message", message);
    const QString address = "/tms/playlists/" + ExpectPathSegment(playlistId, "ItemCannotBeRecommended") + "/items";
    const auto answer = GetAccountClient()->PostAsync(address, ToDevice(body.ToRawQueryString().toUtf8()), token);
    co_await ExpectSuccess(answer, token);
}

Async::Task<> Delete(Item item, std::stop_token token) {
    const auto client = TavuClient::FromItem(*item);
    if (client->IsMyTavu()) {
        const QString id = ExpectPathSegment(item->Get("id"), "ItemCannotBeDeleted");
        const QString list = item->IsRecommendedItem() ? "recommendations" : "queue";
        co_await ExpectSuccess(GetAccountClient()->DeleteAsync("/tms/playlists/" + list + "/items/" + id, token),
                               token);
    } else {
        const QString ratingKey = ExpectPathSegment(item->Get("ratingKey"), "ItemCannotBeDeleted");
        co_await ExpectSuccess(client->DeleteAsync("/library/metadata/" + ratingKey, token), token);
    }
}

Async::Task<bool> IsGone(Item item, std::stop_token token) {
    try {
        co_await TavuClient::FromItem(*item)->GetContainerAsync(item->Address(), token);
    } catch (const TavuHttpException& failure) {
        co_return failure.statusCode == 404;
    } catch (const TavuException&) {
        Async::ThrowIfCanceled(token);
    }
    co_return false;
}

}  // namespace

ItemOperationClient::ItemOperationClient(Item item) : item_(std::move(item)) {}

Async::Task<> ItemOperationClient::MarkWatchedAsync(bool isWatched, std::stop_token token) const {
    return MarkWatched(item_, isWatched, std::move(token));
}

Async::Task<> ItemOperationClient::MarkItemWatchedAsync(TavuClient::Pointer client, QString ratingKey, bool isWatched,
                                                        std::stop_token token) {
    const QString address =
        GetAddress(*client, isWatched ? "scrobble" : "unscrobble", {{"key", ExpectWatchable(ratingKey, isWatched)}});
    for (const auto pause : {300ms, 400ms, 500ms, 0ms}) {
        try {
            co_await ExpectSuccess(client->GetAsync(address, token), token);
            co_return;
        } catch (const std::exception&) {
            if (IsOperationCanceledException(std::current_exception())) throw;
            if (pause == 0ms) {
                Log("ItemOperationClient").Failed(TavuEventLevel::Warning, "while scrobbling item");
                throw;
            }
        }
        co_await Async::Clock::Current().DelayAsync(pause, token);
    }
}

Async::Task<> ItemOperationClient::RateAsync(std::optional<double> rating, std::stop_token token) const {
    return Rate(item_, rating, std::move(token));
}

Async::Task<> ItemOperationClient::RecommendAsync(const QString& playlistId, const QString& message,
                                                  std::stop_token token) const {
    return Recommend(item_, playlistId, message, std::move(token));
}

Async::Task<> ItemOperationClient::DeleteAsync(std::stop_token token) const { return Delete(item_, std::move(token)); }

Async::Task<bool> ItemOperationClient::IsGoneAsync(std::stop_token token) const {
    return IsGone(item_, std::move(token));
}

}  // namespace TavuNet
