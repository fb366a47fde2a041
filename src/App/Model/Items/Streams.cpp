#include "Streams.h"

#include <Net/Http/TavuClient.h>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;

namespace {

using StreamPointer = std::shared_ptr<TavuStream>;

/// Films have a few dozen streams. A menu with thousands, which a server can describe in a few bytes, would block the
/// window for minutes.
constexpr std::size_t mostLines = 500;

std::vector<StreamPointer> StreamsOfType(const TavuPart& part, TavuStreamType type) {
    std::vector<StreamPointer> streams;
    std::ranges::copy_if(part.Streams(), std::back_inserter(streams),
                         [type](const StreamPointer& stream) { return stream->Type() == type; });
    return streams;
}

/// Language and channels of each stream, by which people choose. Sorted, since the order differs between files.
std::vector<std::pair<QString, QString>> Choices(const TavuPart& part, TavuStreamType type) {
    std::vector<std::pair<QString, QString>> choices;
    for (const StreamPointer& stream : StreamsOfType(part, type))
        choices.emplace_back(stream->Get("language"), stream->Get("channels"));
    std::ranges::sort(choices);
    return choices;
}

bool IsFromLibrary(const TavuItem& item) { return item.containerProperties.Find("identifier") == LibraryIdentifier; }

std::shared_ptr<const TavuServer> ServerWithChoiceForEachPart(const TavuItem& item) {
    const auto server = item.Client() ? item.Client()->Server() : nullptr;
    const bool isNewEnough = server && server->IsVersionOrGreater(ServerKnowledge::SinglePartStreamSelectionVersion);
    return isNewEnough ? server : nullptr;
}

bool MayChoose(const TavuMedia& media) {
    const auto item = media.Parent();
    const auto client = item ? item->Client() : nullptr;
    return client && (client->IsMultiuserServer() || client->IsLocalOrOwnedServer() || client->IsHomeServer());
}

}  // namespace

std::vector<StreamPointer> GetStreams(const TavuMedia& media, TavuStreamType type) {
    if (media.Parts().empty()) return {};
    return StreamsOfType(*media.Parts().front(), type);
}

StreamPointer GetSelectedStream(const TavuMedia& media, TavuStreamType type) {
    return media.Parts().empty() ? nullptr : media.Parts().front()->GetSelectedStream(type);
}

bool AreStreamsEquivalent(const TavuItem& item, TavuStreamType type) {
    std::optional<std::vector<std::pair<QString, QString>>> choices;
    for (const auto& media : item.Media())
        for (const auto& part : media->Parts()) {
            if (!choices) choices = Choices(*part, type);
            else if (Choices(*part, type) != *choices) return false;
        }
    return true;
}

bool CanSetStreams(const TavuItem& item, TavuStreamType type) {
    return IsFromLibrary(item) && (AreStreamsEquivalent(item, type) || ServerWithChoiceForEachPart(item));
}

bool CanSetStreams(const TavuItem& item) {
    if (!IsFromLibrary(item)) return false;
    if (AreStreamsEquivalent(item, TavuStreamType::Audio) && AreStreamsEquivalent(item, TavuStreamType::Subtitle))
        return true;
    const auto server = ServerWithChoiceForEachPart(item);
    return server && !server->IsSecondary();
}

std::vector<std::shared_ptr<StreamDataSource>> GetStreamDataSources(const TavuMedia& media, TavuStreamType type) {
    std::vector<StreamPointer> streams;
    if (MayChoose(media)) streams = GetStreams(media, type);
    else if (const auto selected = GetSelectedStream(media, type)) streams.push_back(selected);
    if (streams.size() > mostLines) streams.resize(mostLines);

    std::vector<std::shared_ptr<StreamDataSource>> lines;
    if (type == TavuStreamType::Audio) {
        for (const StreamPointer& stream : streams) lines.push_back(Async::Make<AudioStreamDataSource>(*stream));
    } else if (type == TavuStreamType::Subtitle) {
        if (MayChoose(media) || streams.empty()) lines.push_back(Async::Make<SubtitleStreamDataSource>());
        for (const StreamPointer& stream : streams) lines.push_back(Async::Make<SubtitleStreamDataSource>(*stream));
    }
    QHash<QString, int> counts;
    for (const auto& line : lines) ++counts[line->FormattedTitle()];
    for (const auto& line : lines) line->SetAmbiguous(counts.value(line->FormattedTitle()) > 1);
    return lines;
}

}  // namespace Tavu
