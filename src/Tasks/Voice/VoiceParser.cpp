#include "VoiceParser.h"

#include "VoiceMessages.h"

#include <Net/Http/TavuClient.h>
#include <Net/Model/MediaTypeHubMapper.h>
#include <Net/Tracing/Log.h>

#include <QObject>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr std::size_t mostChoices = 10;

TavuContainer::Items ItemsCalled(const QString& title, const TavuContainer& container) {
    TavuContainer::Items items;
    for (const auto& item : container.Children())
        if (item->GetTitle() == title) items.push_back(item);
    return items;
}

/// The results of one type in the answer to a search.
TavuContainer::Items ItemsInHub(const QString& identifier, const TavuContainer& found) {
    TavuContainer::Items items;
    for (const auto& hub : found.Children()) {
        if (hub->Type() != TavuItemType::Hub || hub->Get("hubIdentifier") != identifier) continue;
        for (const auto& entry : hub->HubItems())
            if (entry.item) items.push_back(entry.item);
        break;
    }
    return items;
}

}  // namespace

VoiceAnswer::VoiceAnswer(const QString& name, const QStringList& arguments)
    : TavuException(name), message(GetVoiceMessage(name, arguments)) {}

QString VoiceParser::ParseCommandByKey(const QString& key) const {
    const QString value = command_.parameters.value(key);
    if (!value.isEmpty()) return value;
    Log("VoiceParser").Error("Error parsing voice command for key - [{0}]", key);
    throw VoiceAnswer("ParsingError");
}

Async::Task<VoiceParser::Container> VoiceParser::RetrieveContainerByQueryAsync(QString path, std::stop_token token) {
    const auto server = TavuServerManager::Current()->PrimaryServer();
    if (!server || !server->IsAvailable() || server->IsSecondary()) throw VoiceAnswer("NoPrimaryServer");
    if (!server->IsVersionOrGreater(ServerKnowledge::HubsSearchVersion))
        throw VoiceAnswer("OutOfDateServer", {ServerKnowledge::HubsSearchVersion.toString()});
    const auto client = TavuClient::FromDevice(server);
    serverAddress_ = client->Address().toString();
    co_return co_await client->GetContainerAsync(path, token);
}

Async::Task<VoiceParser::Item> VoiceParser::DisambiguateTavuItemsAsync(Items items, QString title, QString kind,
                                                                       std::stop_token token) {
    Log("VoiceParser").Debug("{0} titles were found for mediaTitle ({1})", items.size(), title);
    if (items.empty()) throw VoiceAnswer("NoResultsFound", {kind, title});
    if (items.size() > mostChoices) throw VoiceAnswer("TooManyResultsFound", {title});
    if (items.size() == 1) co_return items.front();
    const auto choice = co_await assistant_.ChooseAsync(DisambiguateByTitle(items), token);
    if (!choice) throw Async::OperationCanceled();
    co_return items.at(*choice);
}

Async::Task<std::chrono::milliseconds> VoiceParser::AskForOffsetAsync(Item item, std::stop_token token) {
    std::chrono::milliseconds offset{0};
    if (item->IsVideoItem()) offset = item->ViewOffset();
    else if (const auto& onDeck = item->OnDeck(); onDeck && onDeck->video)  // the episode that comes next
        offset = std::chrono::milliseconds(onDeck->video->Get<int>("viewOffset"));
    if (offset.count() <= 0 || shuffle_) co_return {};
    const auto goesOn = co_await assistant_.ConfirmAsync(ContinueWatching(), token);
    if (!goesOn) throw Async::OperationCanceled();
    co_return *goesOn ? offset : std::chrono::milliseconds(0);
}

LaunchArguments VoiceParser::ToLaunchArguments(const QString& key, std::chrono::milliseconds offset) const {
    return {.key = key, .shuffle = shuffle_, .offset = offset, .primaryServerAddress = serverAddress_};
}

Async::Task<LaunchArguments> TitlesByTypeVoiceParser::ExecuteVoiceCommandAsync(std::stop_token token) {
    const QString title = ParseCommandByKey("mediaTitle"), kind = ParseCommandByKey("mediaType");
    Log("TitlesByTypeVoiceParser").Info("Searching for a mediaType ({0}) with a mediaTitle ({1})", kind, title);
    const auto identifier = GetHubByType(kind);
    if (!identifier) throw TavuException("Nobody knows this kind of media: " + kind);
    QStringList spellings{title, Platform::WithOtherAnd(title)};
    spellings.removeDuplicates();
    Items items;
    while (items.empty() && !spellings.isEmpty()) {
        const QueryStringBuilder query{{"query", spellings.takeFirst()}, {"limit", QString::number(mostChoices)}};
        const auto found = co_await RetrieveContainerByQueryAsync("/hubs/search/" + query.ToString(), token);
        items = ItemsInHub(*identifier, *found);
    }
    const auto item = co_await DisambiguateTavuItemsAsync(items, title, kind, token);
    const auto offset = co_await AskForOffsetAsync(item, token);
    co_return ToLaunchArguments(item->Address(), offset);
}

Async::Task<LaunchArguments> PlaylistVoiceParser::ExecuteVoiceCommandAsync(std::stop_token token) {
    const QString title = ParseCommandByKey("playlistTitle");
    Log("PlaylistVoiceParser").Info("Searching for a playlist ({0})", title);
    const auto playlists = co_await RetrieveContainerByQueryAsync("/playlists/all", token);
    const auto playlist =
        co_await DisambiguateTavuItemsAsync(ItemsCalled(title, *playlists), title, QObject::tr("playlist"), token);
    co_return ToLaunchArguments(playlist->Address());
}

Async::Task<LaunchArguments> LibraryVoiceParser::ExecuteVoiceCommandAsync(std::stop_token token) {
    const QString name = ParseCommandByKey("libraryName");
    Log("LibraryVoiceParser").Info("Searching for a library ({0})", name);
    const auto libraries = co_await RetrieveContainerByQueryAsync("/library/sections", token);
    const auto library =
        co_await DisambiguateTavuItemsAsync(ItemsCalled(name, *libraries), name, QObject::tr("library"), token);
    co_return ToLaunchArguments(library->Address() + "/all");
}

}  // namespace Tavu
