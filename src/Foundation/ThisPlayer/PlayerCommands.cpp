#include "PlayerCommands.h"

#include <Async/Together.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/Pages/IRemoteControlTarget.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/RequestRules.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Model/TavuContainer.h>
#include <Net/TavuException.h>
#include <Net/Timelines/RepeatType.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/LenientNumber.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using namespace TavuNet;

namespace {

using Type = IRemoteControlTarget::Type;
using Time = IRemoteControlTarget::Time;

/// Thrown for a command that cannot be carried out. `status` is the HTTP status for the controller.
struct Refusal {
    int status = 400;
};

template <class... Arguments>
[[noreturn]] void Refuse(fmt::format_string<const Arguments&...> format, const Arguments&... arguments) {
    playerLog.Error(format, arguments...);
    throw Refusal();
}

/// The current page. Call this for each use, since a command may have opened another page.
IRemoteControlTarget& Target() {
    auto* target = dynamic_cast<IRemoteControlTarget*>(PageNavigation::Current());
    if (!target) throw Refusal(503);
    return *target;
}

Time GetOffset(const QueryStringBuilder& query) {
    const qint64 offset = GetInteger(query, "offset");
    if (offset < 0) Refuse("Invalid offset parameter: {0}", offset);
    return Time(offset);
}

// The server that a command plays from.

[[noreturn]] void RefuseServer() { Refuse("Unable to determine which server to talk to"); }

QUrl ToAddress(const QString& protocol, const QString& host, int port) {
    const QUrl address = TryCreateUri(protocol, host, port);
    if (!address.isEmpty()) return address;
    playerLog.Error("Invalid host: {0}", host);
    RefuseServer();
}

/// The address of the server in the parameters of the command.
QUrl GetServerAddress(const QueryStringBuilder& query) {
    const QString protocol = query.Get("protocol").isEmpty() ? UriSchemes::Http : query.Get("protocol");
    const QString host = query.Get("address");
    const qint64 port = GetInteger(query, "port");
    if (!UriSchemes::IsHttpOrHttps(protocol)) playerLog.Error("Invalid protocol parameter: {0}", protocol);
    else if (host.isEmpty()) playerLog.Error("Invalid address parameter");
    else if (port < 0 || port > 65535) playerLog.Error("Invalid port parameter: {0}", port);
    else return ToAddress(protocol, host, int(port));
    RefuseServer();
}

Async::Task<bool> IsMediaServerAsync(TavuClient::Pointer client, std::stop_token token) {
    try {
        const auto identity = co_await client->GetContainerAsync("/identity", token);
        co_return !identity->Get("machineIdentifier").isEmpty();
    } catch (const TavuException&) {
        Async::ThrowIfCanceled(token);
    }
    co_return false;
}

/// Whether the user allows plain http to a server that only a controller has named.
bool MayUsePlainHttp(const TavuConnection& connection) {
    TavuServer named{QString()};
    named.isOnOurNetwork = true;  // the rule for this setting checks the address, too
    return MayBeAsked(named, connection);
}

Async::Task<TavuClient::Pointer> ConnectAsync(QUrl address, QueryStringBuilder query, std::stop_token token) {
    const QString accessToken = query.Get("token");
    if (MyTavuHosts::IsMyTavuHost(address.host()))
        co_return accessToken.isEmpty() ? TavuClient::FromMyTavuAccessToken()
                                        : TavuClient::FromMyTavuAccessToken(accessToken);
    if (MyTavuHosts::IsTheNodeHost(address.host()))
        co_return TavuClient::FromMyTavuNode(TavuNet::Timeouts::MyTavuDefault);

    const QString server = query.Get("machineIdentifier");
    auto connection = TavuConnection::FromDeviceId(address, server, accessToken);
    if (IsSecureTavuDirectHost(address)) {
        co_await connection->TryTestConnectionAsync(TestForce::Always, token);
        if (connection->State() != ConnectionState::Available) {
            // Some routers do not resolve DNS names of local addresses (DNS rebinding protection).
            const QString host = ConvertTavuDirectHostToFallbackHost(address);
            const QUrl plainAddress = ToAddress(UriSchemes::Http, host, address.port());
            const auto plain = TavuConnection::FromDeviceId(plainAddress, server, accessToken);
            if (MayUsePlainHttp(*plain)) {
                connection = plain;
                co_await connection->TryTestConnectionAsync(TestForce::Always, token);
            }
        }
    }
    const auto client = std::make_shared<TavuClient>(connection);
    // Devices in our network must not reach other programs on this machine through us.
    const bool isServer =
        connection->State() == ConnectionState::Available || PlaceOf(connection->address) != NetworkPlace::ThisMachine;
    if (!isServer && !co_await IsMediaServerAsync(client, token)) {
        playerLog.Error("No server at {0}", connection->address);
        RefuseServer();
    }
    co_return client;
}

Async::Task<TavuClient::Pointer> GetClientFromRequestAsync(QueryStringBuilder query, std::stop_token token) {
    QString server = query.Get("machineIdentifier");
    if (server.isEmpty() && !query.Get("address").isEmpty())
        if (const auto known = TavuServerManager::Current()->GetServerForAddress(GetServerAddress(query)))
            server = known->id;
    if (!server.isEmpty())
        if (const auto client = co_await TavuClient::FromServerAsync(server, TavuNet::Timeouts::ClientDefault, token))
            co_return client;
    if (const auto client = co_await ConnectAsync(GetServerAddress(query), query, token)) co_return client;
    RefuseServer();
}

Async::Task<std::shared_ptr<TavuContainer>> GetContainerAsync(TavuClient::Pointer client, QString path,
                                                              std::stop_token token) {
    if (!MayLeadTo(playerOrController, path)) Refuse("Invalid path {0}", path);
    try {
        co_return co_await client->GetContainerAsync(path, token);
    } catch (const TavuException& failure) {
        Refuse("{0} getting metadata for {1}: {2}", GetInnerExceptionChainText(std::current_exception()), path,
               failure.what());
    }
}

std::shared_ptr<TavuItem> GetOnlyItem(const TavuContainer& container, const QString& path) {
    const auto& items = container.Children();
    if (items.size() != 1) Refuse("Path resolved to {0} items: {1}", items.size(), path);
    return items.front();
}

// Starting playback.

/// Null when there is none.
std::shared_ptr<TavuItem> FindItem(const TavuContainer& container, const QString& key) {
    const auto found = std::ranges::find(container.Children(), key, [](const auto& item) { return item->Get("key"); });
    return found == container.Children().end() ? nullptr : *found;
}

/// Of a long queue, loads the part with the item. Controllers need not say where that is, and the server then answers
/// with the beginning.
Async::Task<std::shared_ptr<TavuContainer>> GetPlayQueueAsync(TavuClient::Pointer client, QString containerKey,
                                                              QString key, std::stop_token token) {
    const QString path = StripQueryString(containerKey);
    QueryStringBuilder part{{"own", "1"}, {"owner", TavuDefaultHttpHeaders::Current().clientIdentifier}};
    const QString center = ParseQueryString(containerKey).Get("center");
    if (!center.isEmpty()) part.Set("center", center);
    const auto queue = co_await GetContainerAsync(client, path + part.ToString(), token);
    const int count = queue->Get<int>("playQueueTotalCount");
    if (key.isEmpty() || FindItem(*queue, key) || count <= std::ssize(queue->Children())) co_return queue;

    const QueryStringBuilder all{{"window", QString::number(count)}};
    const auto item = FindItem(*co_await GetContainerAsync(client, path + all.ToString(), token), key);
    if (!item) co_return queue;
    part.Set("center", item->Get("playQueueItemID"));
    co_return co_await GetContainerAsync(client, path + part.ToString(), token);
}

std::shared_ptr<TavuItem> ChooseItem(const TavuContainer& container, const QString& key, const QString& containerKey) {
    const auto& items = container.Children();
    if (items.empty()) Refuse("Empty path {0}", containerKey.isEmpty() ? key : containerKey);
    if (containerKey.isEmpty()) return GetOnlyItem(container, key);
    if (key.isEmpty()) return items.front();
    const auto item = FindItem(container, key);
    if (!item) Refuse("Unable to select an item to play");
    return item;
}

/// Ends the control of another player, so that this device plays itself. Does not wait for a person, who may be asked
/// whether to continue here what plays there.
Async::Task<> LeaveSelectedPlayerAsync(std::stop_token token) {
    auto* players = PlayerSubscriptionManager::Current();
    if (!players || !players->Player()) co_return;
    Async::Scope wait(token);
    const auto change = Async::Emitted(EventManager::Current(), &EventManager::selectedPlayerChanged, wait.Token());
    const auto end = players->GiveWayAsync();
    LogExceptionIfFaulted(end);
    co_await Async::First(change, end);
    Async::ThrowIfCanceled(token);
}

Async::Task<> PlayMediaAsync(QueryStringBuilder query, Type type, std::stop_token token) {
    const QString key = query.Get("key");
    const QString containerKey = query.Get("containerKey");
    if (key.isEmpty() && containerKey.isEmpty()) Refuse("Invalid {0} and {1} parameters", "key", "containerKey");
    const Time offset = GetOffset(query);
    std::optional<int> mediaIndex;
    if (query.Has("mediaIndex")) mediaIndex = static_cast<int>(GetInteger(query, "mediaIndex"));

    const auto client = co_await GetClientFromRequestAsync(query, token);
    const bool isPlayQueue = PathParser(containerKey).IsPlayQueuePath();
    const auto container =
        co_await (isPlayQueue ? GetPlayQueueAsync(client, containerKey, key, token)
                              : GetContainerAsync(client, containerKey.isEmpty() ? key : containerKey, token));
    const auto item = ChooseItem(*container, key, containerKey);
    if (!item->IsMediaItem()) Refuse("Invalid item for play request: {0}", EnumName(item->Type()));
    const bool isClipAmongPhotos = item->IsVideoItem() && type == MediaType::Photo;
    const MediaType kind = isClipAmongPhotos ? MediaType::Photo : item->MediaType();
    co_await LeaveSelectedPlayerAsync(token);
    if (isPlayQueue) co_await Target().PlayQueueAsync(container, item, kind, mediaIndex, offset);
    else if (kind == MediaType::Video) co_await Target().PlayVideoAsync(container, item, mediaIndex, offset);
    else if (kind == MediaType::Music) co_await Target().PlayMusicAsync(container, item, offset);
    else co_await Target().DisplayPhotosAsync(container, item);
}

/// Loads the queue that the controller has changed on the server. The controller gets its answer before that is done.
void RefreshPlayQueue(const QueryStringBuilder& query) {
    auto* queues = ApplicationPlayQueueManager::Current();
    for (const MediaType type : PlayQueueManager::HandledMediaTypes)
        if (const auto queue = queues->GetPlayQueue(type); queue && queue->Id() == GetInteger(query, "playQueueID"))
            LogExceptionIfFaulted(queues->TryRefreshPlayQueueAsync(type, PlayQueueManager::Related::Include));
}

Async::Task<> ShowDetailsAsync(QueryStringBuilder query, std::stop_token token) {
    QString key = query.Get("key");
    if (key.isEmpty()) Refuse("Invalid {0} parameter", "key");
    if (key.endsWith("/children")) key.remove("/children");  // the item itself
    const auto client = co_await GetClientFromRequestAsync(query, token);
    const auto container = co_await GetContainerAsync(client, key, token);
    co_await Target().ShowDetailsAsync(GetOnlyItem(*container, key));
}

// Controlling playback.

/// A level, mode or switch, from 0 to `greatest`.
int ParseParameter(const QueryStringBuilder::Pair& parameter, int greatest) {
    const auto& [name, text] = parameter;
    const auto value = ParseLenientInteger(text.toStdString());
    if (!value) Refuse("Invalid parameter for SetParameters request");
    if (*value < 0 || *value > greatest) Refuse("Invalid parameter for set {0} request", name);
    return static_cast<int>(*value);
}

/// Sets the parameters in the order of the request. Those before an invalid one stay set.
Async::Task<> SetParametersAsync(QueryStringBuilder query, Type type) {
    for (const auto& parameter : query.Pairs()) {
        if (parameter.first == "volume")
            co_await Target().ObeyAsync(PlayerOrder::SetVolume{ParseParameter(parameter, 100) / 100.0}, type);
        else if (parameter.first == "shuffle")
            co_await Target().ObeyAsync(PlayerOrder::SetShuffle{ShuffleType(ParseParameter(parameter, 1))}, type);
        else if (parameter.first == "repeat")
            co_await Target().ObeyAsync(PlayerOrder::SetRepeat{RepeatType(ParseParameter(parameter, 2))}, type);
    }
}

std::optional<int> GetStreamId(const QueryStringBuilder& query, const char* name) {
    if (!query.Has(name)) return std::nullopt;
    const QString text = query.Get(name);
    const auto id = text.isEmpty() ? 0 : ParseLenient<int>(text.toStdString());
    if (!id) Refuse("Invalid value for {0} parameter", name);
    return id;
}

Async::Task<> SetStreamsAsync(QueryStringBuilder query, Type type) {
    const auto video = GetStreamId(query, "videoStreamID");
    const auto audio = GetStreamId(query, "audioStreamID");
    const auto subtitle = GetStreamId(query, "subtitleStreamID");
    if (!video && !audio && !subtitle) Refuse("No stream ids set for SetStreams request");
    co_await Target().ObeyAsync(PlayerOrder::SetStreams{video, audio, subtitle}, type);
}

Async::Task<> ExecutePlaybackAsync(QString name, QueryStringBuilder query, std::stop_token token) {
    const QString typeName = query.Get("type");
    const Type type = typeName.isEmpty() ? MediaType::All : ParseEnum<MediaType>(typeName.toStdString());
    if (!type) Refuse("Invalid type parameter");

    static const std::map<QString, PlayerOrder::Any> simpleCommands{
        {"play", PlayerOrder::Play{"fallback"}},
        {"pause", PlayerOrder::Pause()},
        {"stop", PlayerOrder::Stop()},
        {"skipNext", PlayerOrder::SkipNext()},
        {"skipPrevious", PlayerOrder::SkipPrevious()},
        {"stepForward", PlayerOrder::StepForward()},
        {"stepBack", PlayerOrder::StepBack()},
    };
    if (const auto command = simpleCommands.find(name); command != simpleCommands.end()) {
        co_await Target().ObeyAsync(command->second, type);
    } else if (name == "seekTo") {
        co_await Target().ObeyAsync(PlayerOrder::SeekTo{GetOffset(query), PlayerOrder::SeekTo::Origin::Part}, type);
    } else if (name == "skipTo") {
        if (query.Get("key").isEmpty()) Refuse("Invalid {0} parameter", "key");
        co_await Target().ObeyAsync(PlayerOrder::SkipTo{query.Get("key")}, type);
    } else if (name == "setParameters") {
        co_await SetParametersAsync(query, type);
    } else if (name == "setStreams") {
        co_await SetStreamsAsync(query, type);
    } else if (name == "refreshPlayQueue") {
        RefreshPlayQueue(query);
    } else if (name == "playMedia") {
        co_await PlayMediaAsync(query, type, token);
    } else {
        Refuse("Unknown playback command: {0}", name);
    }
}

Async::Task<> ExecuteNavigationAsync(QString name) {
    if (QStringList{"moveUp", "moveDown", "moveLeft", "moveRight", "select"}.contains(name)) throw Refusal(405);
    if (name == "back") co_await Target().BackAsync();
    else if (name == "home") co_await Target().HomeAsync();
    else if (name == "music") co_await Target().MusicAsync();
    else Refuse("Unknown navigation command: {0}", name);
}

}  // namespace

qint64 GetInteger(const QueryStringBuilder& query, const char* name) {
    const std::string text = query.Get(name).toStdString();
    const auto number = text.empty() ? 0 : ParseNumber<qint64>(text);
    if (!number) throw std::invalid_argument(fmt::format("{0} is no number", name));
    return *number;
}

Async::Task<int> ExecutePlayerCommandAsync(PlayerCommand command, std::stop_token token) {
    const QString section = command.Section(), name = command.Name();
    try {
        if (section == "playback") {
            co_await ExecutePlaybackAsync(name, command.query, token);
        } else if (section == "mirror") {
            if (name != "details") Refuse("Unknown mirror command: {0}", name);
            co_await ShowDetailsAsync(command.query, token);
        } else if (section == "navigation") {
            co_await ExecuteNavigationAsync(name);
        } else if (section == "application") {
            if (name == "sendString" || name == "sendVirtualKey") co_return 405;
            Refuse("Unknown application command: {0}", name);
        } else {
            co_return 400;
        }
    } catch (const Refusal& refusal) {
        co_return refusal.status;
    } catch (...) {
        if (!IsOperationCanceledException(std::current_exception())) throw;
        playerLog.Info("Request handling cancelled: {0}", name);
        co_return 503;
    }
    co_return 200;
}

}  // namespace Tavu
