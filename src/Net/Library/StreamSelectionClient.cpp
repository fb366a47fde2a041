#include "StreamSelectionClient.h"

#include "ExpectSuccess.h"

#include <Net/Http/QueryString.h>
#include <Net/Model/TavuItem.h>

#include <set>

namespace TavuNet {

namespace {

using Parts = std::vector<std::shared_ptr<TavuPart>>;

/// The user's choice of one stream in the first part.
struct Choice {
    const char* parameter;
    std::optional<int> id;
    std::optional<std::size_t> place;  ///< index among all streams of that part, of any type
};

Choice Choose(const char* parameter, std::optional<int> id, TavuStreamType type, const TavuPart& part) {
    Choice choice{parameter, id, {}};
    if (id.value_or(TavuStream::NoStreamId) <= 0) return choice;
    const auto& streams = part.Streams();
    const auto found = std::ranges::find_if(
        streams, [&](const auto& stream) { return stream->Id() == *id && stream->Type() == type; });
    if (found != streams.end()) choice.place = std::size_t(found - streams.begin());
    return choice;
}

/// Whether the stream at this index probably is the same one in every part: all have the same number of streams, and
/// the same type at the index.
bool IsAlikeInAll(const Parts& parts, std::size_t place) {
    std::set<std::size_t> counts;
    std::set<TavuStreamType> types;
    for (const auto& part : parts) {
        counts.insert(part->Streams().size());
        if (place < part->Streams().size()) types.insert(part->Streams()[place]->Type());
    }
    return counts.size() == 1 && types.size() == 1;
}

Async::Task<> Send(const TavuClient& client, const TavuPart& part, QueryStringBuilder query,
                   const std::vector<Choice>& choices, const std::stop_token& token) {
    for (const auto& [parameter, id, place] : choices)
        if (id) query.Set(parameter, QString::number(place ? part.Streams()[*place]->Id() : *id));
    const QString address = QStringLiteral("/library/parts/%1").arg(part.Id()) + query.ToString();
    return ExpectSuccess(client.PostAsync(address, {}, token), token);
}

bool SelectsInAllParts(const TavuClient& client) {
    const auto server = client.Server();
    return server && !server->IsSecondary() &&
           server->IsVersionOrGreater(ServerKnowledge::SinglePartStreamSelectionVersion);
}

Async::Task<bool> Select(std::shared_ptr<TavuItem> item, std::shared_ptr<TavuMedia> media,
                         StreamSelectionClient::StreamIds ids, std::stop_token token) {
    if (!ids.video && !ids.audio && !ids.subtitle) co_return false;
    if (!item || media->Parts().empty()) co_return false;
    const auto first = media->Parts().front();
    const std::vector choices{Choose("videoStreamID", ids.video, TavuStreamType::Video, *first),
                              Choose("audioStreamID", ids.audio, TavuStreamType::Audio, *first),
                              Choose("subtitleStreamID", ids.subtitle, TavuStreamType::Subtitle, *first)};
    const auto client = TavuClient::FromItem(*item);
    if (SelectsInAllParts(*client)) {
        co_await Send(*client, *first, {{"allParts", "1"}}, choices, token);
        co_return true;
    }

    Parts parts;
    for (const auto& version : item->Media())
        parts.insert(parts.end(), version->Parts().begin(), version->Parts().end());
    for (const Choice& choice : choices)
        if (choice.place && !IsAlikeInAll(parts, *choice.place)) co_return false;
    std::exception_ptr failure;
    for (const auto& part : parts) {
        try {
            co_await Send(*client, *part, {}, choices, token);
        } catch (...) {  // the requests for other parts may succeed
            if (!failure) failure = std::current_exception();
        }
    }
    if (failure) std::rethrow_exception(failure);
    co_return true;
}

}  // namespace

StreamSelectionClient::StreamSelectionClient(std::shared_ptr<TavuMedia> media)
    : media_(std::move(media)), item_(media_ ? media_->Parent() : nullptr) {}

Async::Task<bool> StreamSelectionClient::SelectStreamsAsync(const StreamIds& ids, std::stop_token token) const {
    return Select(item_, media_, ids, std::move(token));
}

StreamSelectionClient::StreamIds StreamSelectionClient::GetSelectedStreamIds() const {
    const SelectedStreams selected =
        media_ && !media_->Parts().empty() ? media_->Parts().front()->GetSelectedStreams() : SelectedStreams();
    const auto idOf = [](const auto& stream) { return stream ? stream->Id() : TavuStream::NoStreamId; };
    return {idOf(selected.video), idOf(selected.audio), idOf(selected.subtitle)};
}

}  // namespace TavuNet
