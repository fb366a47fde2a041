#include "Player.h"

#include "Documents.h"

#include <Async/Scope.h>
#include <Async/Together.h>

#include <QCryptographicHash>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <QNetworkReply>

#include <algorithm>
#include <chrono>
#include <mutex>

namespace StandIn {

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

constexpr const char* mediaTypes[] = {"video", "music", "photo"};
constexpr const char* protocolCapabilities = "timeline,playback,mirror,playqueues";

Async::Task<QByteArray> FinishAsync(std::shared_ptr<QNetworkReply> reply, std::stop_token token) {
    co_await Async::Emitted(reply.get(), &QNetworkReply::finished, token);
    co_return reply->readAll();
}

}  // namespace

/// Shared by the server's thread, which receives the commands, the player's own thread, and the test.
struct Player::State {
    std::mutex mutex;
    Async::Completion<> changed;  // set by each change, and replaced before the controllers are told

    const QByteArray name;
    const QByteArray identifier = QCryptographicHash::hash(name, QCryptographicHash::Sha1).toHex();
    std::map<QByteArray, QByteArray> controllers;  // their addresses, by their identifiers
    QByteArray commandId;
    bool isDisconnected = false;

    Address media{{}};  // the parameters of the last "playMedia"
    bool isQueueOld = false;
    pugi::xml_document queue;
    Item current;
    QByteArray playState = "stopped";
    std::chrono::milliseconds position{};
    Clock::time_point since;
    QByteArray volume = "100", shuffle = "0", repeat = "0";

    explicit State(QByteArray name) : name(std::move(name)) {}

    void TellChange() { changed.Set(); }

    void SetPlayState(const QByteArray& to, std::chrono::milliseconds where) {
        playState = to;
        position = where;
        since = Clock::now();
    }
    std::chrono::milliseconds Position() const {
        const auto played = std::chrono::floor<std::chrono::milliseconds>(Clock::now() - since);
        return playState == "playing" ? position + played : position;
    }
    /// The part of a film in several files that plays, and where it begins in the film.
    std::pair<int, std::chrono::milliseconds> CurrentPart() const {
        int index = 0;
        std::chrono::milliseconds begin{};
        for (Item part = current.child("Media").child("Part"); part.next_sibling("Part");
             part = part.next_sibling("Part")) {
            const std::chrono::milliseconds end =
                begin + std::chrono::milliseconds(part.attribute("duration").as_int());
            if (Position() < end) break;
            begin = end;
            ++index;
        }
        return {index, begin};
    }
    void Select(Item item) {
        if (!item) return;
        current = item;
        SetPlayState(playState, 0ms);
    }

    void Execute(const QByteArray& command, const Address& address) {
        if (command == "playMedia") {
            media = address;
            isQueueOld = true;
            current = {};
            SetPlayState("buffering", std::chrono::milliseconds(address.Value("offset").toInt()));
        } else if (command == "play") {
            SetPlayState("playing", Position());
        } else if (command == "pause") {
            SetPlayState("paused", Position());
        } else if (command == "stop") {
            media = Address({});
            current = {};
            SetPlayState("stopped", 0ms);
        } else if (command == "seekTo") {
            SetPlayState(playState, CurrentPart().second + std::chrono::milliseconds(address.Value("offset").toInt()));
        } else if (command == "skipNext") {
            Select(current.next_sibling());
        } else if (command == "skipPrevious") {
            Select(current.previous_sibling());
        } else if (command == "skipTo") {
            Select(queue.document_element().find_child_by_attribute("key", address.Value("key").constData()));
        } else if (command == "refreshPlayQueue") {
            isQueueOld = true;
        } else if (command == "setParameters") {
            for (const auto& [name, value] : address.query)
                if (name == "volume") volume = value;
                else if (name == "shuffle") shuffle = value;
                else if (name == "repeat") repeat = value;
        }
    }

    /// The address of the play queue when it has to be loaded again; else empty.
    QByteArray QueueAddress() {
        if (!std::exchange(isQueueOld, false) || media.path.isEmpty()) return {};
        const QByteArray container = media.Value("containerKey"), token = media.Value("token");
        QByteArray address = media.Value("protocol") + "://" + media.Value("address") + ':' + media.Value("port") +
                             (container.isEmpty() ? media.Value("key") : container);
        if (!token.isEmpty()) address += (address.contains('?') ? '&' : '?') + ("X-Tavu-Token=" + token);
        return address;
    }

    void SetQueue(const QByteArray& text) {
        const QByteArray before = Text(current, "playQueueItemID");
        pugi::xml_document answer;
        answer.load_buffer(text.constData(), std::size_t(text.size()));
        if (current && !answer.child("MediaContainer")) return;  // keeps playing the queue that it has
        queue = std::move(answer);
        const Item root = queue.document_element();
        current = root.find_child_by_attribute("playQueueItemID", before.constData());
        if (!current) current = root.find_child_by_attribute("key", media.Value("key").constData());
        if (!current) current = root.first_child();
        if (playState == "buffering") SetPlayState(current ? "playing" : "error", position);
    }

    QByteArray WriteTimelines(bool withItems) const {
        const QByteArray playing = media.Value("type");
        pugi::xml_document document;
        Item root = document.append_child("MediaContainer");
        Add(root, {{"location", "navigation"}, {"commandID", commandId}, {"disconnected", isDisconnected ? "1" : ""}});
        for (const char* type : mediaTypes) {
            Item timeline = root.append_child("Timeline");
            Add(timeline, {{"type", type}, {"state", current && playing == type ? playState : "stopped"}});
            if (!current || playing != type) continue;
            const Item container = queue.document_element();
            const auto parts = current.child("Media").children("Part");
            const auto count = std::distance(parts.begin(), parts.end());
            const auto [part, begin] = CurrentPart();
            if (count > 1) Add(timeline, {{"partIndex", Number(part)}, {"partCount", Number(count)}});
            Add(timeline, {{"key", Text(current, "key")},
                           {"ratingKey", Text(current, "ratingKey")},
                           {"containerKey", media.Value("containerKey")},
                           {"playQueueID", Text(container, "playQueueID")},
                           {"playQueueItemID", Text(current, "playQueueItemID")},
                           {"playQueueVersion", Text(container, "playQueueVersion")},
                           {"time", Number((Position() - begin).count())},
                           {"duration", Text(current, "duration")},
                           {"machineIdentifier", media.Value("machineIdentifier")},
                           {"address", media.Value("address")},
                           {"port", media.Value("port")},
                           {"protocol", media.Value("protocol")},
                           {"controllable", "playPause,stop,seekTo,skipNext,skipPrevious,volume,shuffle,repeat"},
                           {"volume", volume},
                           {"shuffle", shuffle},
                           {"repeat", repeat}});
            if (withItems) timeline.append_copy(current);
        }
        return Answer(document).body;
    }

    /// Keeps the queue and the controllers up to date.
    static Async::Task<> RunAsync(std::shared_ptr<State> state, std::stop_token token) {
        QNetworkAccessManager network;
        network.setProxy(QNetworkProxy::NoProxy);
        const auto locked = [&state](const auto& work) {
            std::scoped_lock lock(state->mutex);
            return work(*state);
        };
        while (!token.stop_requested()) {
            const auto change = locked([&](State& state) {
                state.changed = {};
                return state.changed.Awaited(token);
            });
            const QByteArray queueAddress = locked([](State& state) { return state.QueueAddress(); });
            if (!queueAddress.isEmpty()) {
                const std::shared_ptr<QNetworkReply> reply(network.get(QNetworkRequest(QUrl(queueAddress))));
                const QByteArray text = co_await FinishAsync(reply, token);
                locked([&](State& state) { state.SetQueue(text); });
            }

            const auto controllers = locked([](State& state) { return state.controllers; });
            const QByteArray timelines = locked([](State& state) { return state.WriteTimelines(false); });
            for (const auto& [id, address] : controllers) {
                QNetworkRequest request(QUrl(address + "/:/timeline/"));
                request.setRawHeader("X-Tavu-Client-Identifier", state->identifier);
                request.setRawHeader("Content-Type", "text/xml");
                co_await FinishAsync(std::shared_ptr<QNetworkReply>(network.post(request, timelines)), token);
            }
            Async::Scope wait(token);
            co_await Async::First(change, Async::Delay(1s, wait.Token()));
        }
    }
};

Player::Player(const Place& place, const QByteArray& name) : HttpServer(place), state_(std::make_shared<State>(name)) {
    On("/resources", [state = state_](const HttpRequest&) {
        pugi::xml_document document;
        Add(AppendContainer(document).append_child("Player"), {{"title", state->name},
                                                               {"machineIdentifier", state->identifier},
                                                               {"product", "Tavu Stand-in"},
                                                               {"version", "1.0"},
                                                               {"protocol", "tavu"},
                                                               {"protocolVersion", "1"},
                                                               {"protocolCapabilities", protocolCapabilities},
                                                               {"deviceClass", "pc"}});
        return Answer(document);
    });
    const auto onCommand = [this](const QString& route, auto execute) {
        On(route, [state = state_, execute](const HttpRequest& request) {
            if (request.Header("X-Tavu-Target-Client-Identifier") != state->identifier)
                return HttpAnswer{.status = 404};
            const std::scoped_lock lock(state->mutex);
            const Address address(request.target);
            state->commandId = address.Value("commandID");
            const HttpAnswer answer = execute(*state, request, address);
            state->TellChange();
            return answer;
        });
    };
    for (const char* section : {"navigation", "application", "mirror"})
        onCommand(QString("/player/%1/*").arg(section),
                  [](State&, const HttpRequest&, const Address&) { return HttpAnswer(); });
    onCommand("/player/playback/*", [](State& state, const HttpRequest& request, const Address& address) {
        state.Execute(request.wildcards[0], address);
        return HttpAnswer();
    });
    onCommand("/player/timeline/subscribe", [](State& state, const HttpRequest& request, const Address& address) {
        state.controllers[request.Header("X-Tavu-Client-Identifier")] =
            address.Value("protocol") + "://127.0.0.1:" + address.Value("port");
        return HttpAnswer();
    });
    onCommand("/player/timeline/unsubscribe", [](State& state, const HttpRequest& request, const Address&) {
        state.controllers.erase(request.Header("X-Tavu-Client-Identifier"));
        return HttpAnswer();
    });
    onCommand("/player/timeline/poll", [](State& state, const HttpRequest&, const Address& address) {
        return HttpAnswer::Xml(state.WriteTimelines(address.IsSet("includeMetadata")));
    });
    thread_.Place().Post(
        [state = state_, token = thread_.Token()] { static_cast<void>(State::RunAsync(state, token)); });
}

Player::~Player() = default;

QByteArray Player::Identifier() const { return state_->identifier; }

HttpHeaders Player::Announcement() const {
    return {{"Content-Type", "tavu/media-player"},
            {"Name", state_->name},
            {"Port", QByteArray::number(Url().port())},
            {"Protocol", "tavu"},
            {"Protocol-Version", "1"},
            {"Protocol-Capabilities", protocolCapabilities},
            {"Resource-Identifier", state_->identifier},
            {"Version", "1.0"}};
}

HttpAnswer Player::Listing() const {
    pugi::xml_document document;
    Add(AppendContainer(document).append_child("Server"), {{"name", state_->name},
                                                           {"machineIdentifier", state_->identifier},
                                                           {"address", Url().host().toLatin1()},
                                                           {"port", QByteArray::number(Url().port())},
                                                           {"product", "Tavu Stand-in"},
                                                           {"protocol", "tavu"},
                                                           {"protocolVersion", "1"},
                                                           {"protocolCapabilities", protocolCapabilities}});
    return Answer(document);
}

void Player::Disconnect() {
    const std::scoped_lock lock(state_->mutex);
    state_->isDisconnected = true;
    state_->TellChange();
}

void Player::PlayNext() {
    const std::scoped_lock lock(state_->mutex);
    state_->Execute("skipNext", Address({}));
    state_->TellChange();
}

}  // namespace StandIn
