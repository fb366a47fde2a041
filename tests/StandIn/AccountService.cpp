#include "AccountService.h"

#include "AccountLists.h"
#include "Friends.h"
#include "Pictures.h"
#include "SyncLists.h"

#include <QCryptographicHash>
#include <QDateTime>

#include <algorithm>
#include <mutex>

namespace StandIn {

using Device = AccountService::Device;

namespace {

struct User {
    QByteArray name, password;
    QByteArray pin = {};
    qint64 id = 0;
    bool isAdmin = false;
    bool isRestricted = false;
    bool isInHome = true;
    QByteArray title = {};
    QByteArray email = {};
    QByteArray face = {};
    int sessions = 1;

    QByteArray Token() const { return name + '-' + QByteArray::number(sessions); }
};

}  // namespace

struct AccountService::State {
    User* Owner(const HttpRequest& request) {
        const QByteArray header = request.Header("X-Tavu-Token");
        const QByteArray token = header.isEmpty() ? Address(request.target).Value("X-Tavu-Token") : header;
        return Find([&](const User& user) { return user.Token() == token; });
    }
    User* Find(const auto& isMeant) {
        const auto user = std::ranges::find_if(users, isMeant);
        return user == users.end() ? nullptr : &*user;
    }
    User* Find(const QByteArray& name) {
        return Find([&](const User& user) { return user.name == name; });
    }
    Device* FindDevice(const QByteArray& identifier) {
        const auto device = std::ranges::find(devices, identifier, &Device::identifier);
        return device == devices.end() ? nullptr : &*device;
    }
    void List(const Device& device) {
        if (auto* known = FindDevice(device.identifier)) *known = device;
        else devices.push_back(device);
    }

    std::mutex mutex;  // tests read and change the state from their own threads
    std::vector<User> users = {
        {.name = "jane",
         .password = "harbour",
         .id = 1001,
         .isAdmin = true,
         .title = "Jane",
         .email = "jane@home.example",
         .face = "ada"},
        {.name = "tom",
         .password = "lantern",
         .pin = "4711",
         .id = 1002,
         .title = "Tom",
         .email = "tom@home.example",
         .face = "milo"},
        {.name = "mia", .password = "rabbit", .id = 1003, .isRestricted = true, .title = "Mia", .face = "june"},
    };
    QByteArray pictures;  // base address of the users' pictures
    QByteArray Thumb(const User& user) const { return user.face.isEmpty() ? "" : pictures + user.face + ".jpg"; }
    std::vector<Device> devices;
    AccountLists lists;
    Friends friends;
    std::map<QByteArray, std::shared_ptr<SyncLists>> syncLists;  // by the identifier of the media server
};

namespace {

HttpAnswer Describe(const User& user, const QByteArray& thumb) {
    pugi::xml_document document;
    pugi::xml_node root = document.append_child("user");
    const QByteArray pinHash = QCryptographicHash::hash(user.pin + user.Token(), QCryptographicHash::Sha256).toHex();
    Add(root, {{"id", Number(user.id)},
               {"title", user.title},
               {"thumb", thumb},
               {"home", user.isInHome ? "1" : "0"},
               {"restricted", user.isRestricted ? "1" : "0"},
               {"pin", user.pin.isEmpty() ? "" : pinHash.toUpper()}});
    root.append_child("subscription").append_child("plan").text() = "none";
    for (const auto& [name, value] : {std::pair("username", user.name),
                                      {"email", user.email},
                                      {"joined-at", "2014-05-01 12:30:00 UTC"},
                                      {"authentication-token", user.Token()}})
        root.append_child(name).text() = value.constData();
    return Answer(document);
}

void AddDevice(pugi::xml_node list, const Device& device, const User& user, bool areRelaysIncluded) {
    const bool isMediaServer = device.provides == "server";  // applications provide a player, too
    const bool hasRelay = std::ranges::count(device.ways, Device::Way::Relay, &Device::Way::kind);
    pugi::xml_node element = list.append_child("Device");
    Add(element, {{"name", device.name},
                  {"clientIdentifier", device.identifier},
                  {"provides", device.provides},
                  {"product", isMediaServer ? "Tavu Media Server" : "Tavu"},
                  {"productVersion", "3.2.0.14"},
                  {"platform", "Linux"},
                  {"lastSeenAt", Number(QDateTime::currentSecsSinceEpoch())},
                  {"presence", "1"},
                  {"owned", user.isAdmin && device.owner == Device::Jane ? "1" : "0"},
                  {"home", device.owner == Device::Jane ? "1" : "0"},
                  {"accessToken", device.TokenOf(user.Token())},
                  {"publicAddressMatches", device.isBehindOurAddress ? "1" : "0"},
                  {"relay", hasRelay ? "1" : "0"}});
    for (const auto& [address, kind] : device.ways) {
        if (kind == Device::Way::Relay && !areRelaysIncluded) continue;
        Add(element.append_child("Connection"), {{"protocol", address.scheme().toLatin1()},
                                                 {"address", address.host().toLatin1()},
                                                 {"port", Number(address.port())},
                                                 {"uri", address.toEncoded()},
                                                 {"local", kind == Device::Way::Local ? "1" : "0"},
                                                 {"relay", kind == Device::Way::Relay ? "1" : ""}});
    }
}

/// The sync items of the home's devices. Users see only their own.
void ServeSyncItems(const auto& onUser) {
    const auto write = [](const auto& list, const SyncLists::Item& item) {
        pugi::xml_document document;
        Write(document, item, list.first);
        return Answer(document);
    };
    onUser("GET /devices/*/sync_items", [](auto& state, const HttpRequest& request, const User& user) {
        pugi::xml_document document;
        pugi::xml_node items = AppendSyncList(document, request.wildcards[0]);
        for (const auto& [server, list] : state.syncLists)
            for (const auto& item : list->Items(request.wildcards[0]))
                if (item.user == user.name) Write(items, item, server);
        return Answer(document);
    });
    onUser("POST /devices/*/sync_items", [=](auto& state, const HttpRequest& request, const User& user) {
        SyncLists::Item item{.user = user.name, .device = request.wildcards[0]};
        ReadOptions(item, Address(request.target));
        const auto list = state.syncLists.find(item.Option("machineIdentifier"));
        return list == state.syncLists.end() ? AccountService::Refusal(422, "There is no such server")
                                             : write(*list, list->second->Add(item));
    });
    onUser("PUT /devices/*/sync_items/*", [=](auto& state, const HttpRequest& request, const User&) {
        const Address address(request.target);
        for (const auto& list : state.syncLists) {
            HttpAnswer answer;
            const auto change = [&](SyncLists::Item& item) {
                if (address.Value("SyncItem[version]") != Number(item.version)) {
                    answer = AccountService::Refusal(409, "Somebody has changed it meanwhile");
                } else {
                    item.options.clear();  // a request has the whole item: an original quality is no bitrate
                    ReadOptions(item, address);
                    ++item.version;
                    answer = write(list, item);
                }
            };
            if (list.second->Change(request.wildcards[1].toInt(), change)) return answer;
        }
        return AccountService::Refusal(404, "There is no such item");
    });
    onUser("DELETE /devices/*/sync_items/*", [](auto& state, const HttpRequest& request, const User&) {
        const bool isGone = std::ranges::any_of(
            state.syncLists, [&](const auto& list) { return list.second->Remove(request.wildcards[1].toInt()); });
        return isGone ? HttpAnswer() : AccountService::Refusal(404, "There is no such item");
    });
}

void ServeFriends(const auto& onUser) {
    for (const auto& [route, relation] : {std::pair("GET /api/users", Friends::Friend),
                                          {"GET /api/friends/requests", Friends::Received},
                                          {"GET /api/friends/requested", Friends::Sent}})
        onUser(route, [relation = relation](auto& state, const HttpRequest&, const User&) {
            return state.friends.List(relation);
        });
    const auto change = [&](const char* route, Friends::Relation from, Friends::Relation to) {
        onUser(route, [from, to](auto& state, const HttpRequest& request, const User&) {
            return state.friends.Change(request.wildcards[0], from, to)
                       ? HttpAnswer()
                       : AccountService::Refusal(404, "There is nobody like that");
        });
    };
    change("PUT /api/friends/requests/*", Friends::Received, Friends::Friend);
    change("DELETE /api/friends/requests/*", Friends::Received, Friends::Stranger);
    change("DELETE /api/friends/requested/*", Friends::Sent, Friends::Stranger);
    change("DELETE /api/friends/*", Friends::Friend, Friends::Stranger);
    onUser("POST /api/friends", [](auto& state, const HttpRequest& request, const User&) {
        const QByteArray problem = state.friends.Invite(Address(request.target).Value("user"));
        return problem.isEmpty() ? HttpAnswer() : AccountService::Refusal(422, problem);
    });
    onUser("POST /tms/playlists/*/items", [](auto& state, const HttpRequest& request, const User&) {
        return state.friends.TakesRecommendations(request.wildcards[0])
                   ? HttpAnswer()
                   : AccountService::Refusal(422, "Your friend does not want any recommendations");
    });
}

/// Gazette accepts every link, Notice Board refuses, and Smoke Signals is not linked to Jane's account.
void ServeSocialNetworks(const auto& onUser) {
    onUser("GET /tms/social/networks", [](auto&, const HttpRequest&, const User&) {
        pugi::xml_document document;
        pugi::xml_node list = AppendContainer(document);
        for (const char* name : {"Gazette", "Notice Board", "Smoke Signals"})
            Add(list.append_child("Directory"), {{"key", QByteArray(name).toLower().replace(' ', '-')},
                                                 {"title", name},
                                                 {"linked", name[0] == 'S' ? "0" : "1"}});
        return Answer(document);
    });
    onUser("POST /tms/social/networks/*/share", [](auto&, const HttpRequest& request, const User&) {
        return request.wildcards[0] == "gazette" ? HttpAnswer()
                                                 : AccountService::Refusal(422, "The link to Notice Board has expired");
    });
}

}  // namespace

AccountService::AccountService(const Place& place) : HttpServer(place), state_(std::make_shared<State>()) {
    state_->pictures = Url("/library/pictures/people/").toEncoded();
    state_->lists.pictures = Url("/");
    state_->friends.pictures = Url("/");
    ServePictures(*this);
    const auto on = [this](const QString& route, auto answer) {
        On(route, [state = state_, answer](const HttpRequest& request) {
            std::scoped_lock lock(state->mutex);
            return answer(*state, request);
        });
    };
    // Routes that need the token of a signed-in user.
    const auto onUser = [&](const QString& route, auto answer) {
        on(route, [answer](State& state, const HttpRequest& request) {
            User* user = state.Owner(request);
            return user ? answer(state, request, *user) : Refusal(401, "Invalid token");
        });
    };

    on("POST /users/sign_in.xml", [](State& state, const HttpRequest& request) {
        const Address form('?' + request.body);
        const QByteArray login = form.Value("user[login]"), password = form.Value("user[password]");
        const User* user = state.Find([&](const User& user) {
            return (user.name == login || user.email == login) && user.password == password && !login.isEmpty();
        });
        return user ? Describe(*user, state.Thumb(*user)) : Refusal(401, "Invalid email, username, or password.");
    });
    on("POST /users.xml", [](State& state, const HttpRequest& request) {
        const Address form('?' + request.body);
        const QByteArray name = form.Value("username");
        if (state.Find(name)) return Refusal(422, "Username has already been taken");
        state.users.push_back({.name = name,
                               .password = form.Value("password"),
                               .id = state.users.back().id + 1,
                               .isInHome = false,
                               .title = name,
                               .email = form.Value("email")});
        return Describe(state.users.back(), {});
    });
    onUser("GET /users/account.xml",
           [](State& state, const HttpRequest&, const User& user) { return Describe(user, state.Thumb(user)); });

    onUser("GET /api/home/users", [](State& state, const HttpRequest&, const User&) {
        pugi::xml_document document;
        pugi::xml_node list = AppendContainer(document);
        for (const User& user : state.users)
            if (user.isInHome)
                Add(list.append_child("User"), {{"id", Number(user.id)},
                                                {"title", user.title},
                                                {"thumb", state.Thumb(user)},
                                                {"admin", user.isAdmin ? "1" : "0"},
                                                {"restricted", user.isRestricted ? "1" : "0"},
                                                {"protected", user.pin.isEmpty() ? "0" : "1"}});
        return Answer(document);
    });
    onUser("POST /api/home/users/*/switch", [](State& state, const HttpRequest& request, const User& user) {
        const User* target = state.Find([&](const User& user) { return Number(user.id) == request.wildcards[0]; });
        if (!target) return Refusal(404, "There is no such user");
        const QByteArray pin = Address('?' + request.body).Value("pin");
        const bool isTrusted = user.isAdmin && user.id != target->id && pin.isEmpty();
        return isTrusted || pin == target->pin ? Describe(*target, state.Thumb(*target))
                                               : Refusal(401, "That PIN is wrong");
    });

    onUser("GET /tms/resources.xml", [](State& state, const HttpRequest& request, const User& user) {
        pugi::xml_document document;
        pugi::xml_node list = AppendContainer(document);
        for (const Device& device : state.devices)
            if (user.isInHome) AddDevice(list, device, user, Address(request.target).IsSet("includeRelay"));
        return Answer(document);
    });
    onUser("GET /tms/servers.xml", [](State& state, const HttpRequest&, const User& user) {
        pugi::xml_document document;
        pugi::xml_node list = AppendContainer(document);
        for (const Device& device : state.devices) {
            if (!device.provides.contains("server") || device.ways.empty()) continue;
            const QUrl& address = device.ways.front().address;
            Add(list.append_child("Server"), {{"name", device.name},
                                              {"machineIdentifier", device.identifier},
                                              {"version", "3.2.0.14"},
                                              {"scheme", address.scheme().toLatin1()},
                                              {"address", address.host().toLatin1()},
                                              {"port", Number(address.port())},
                                              {"accessToken", device.TokenOf(user.Token())},
                                              {"owned", user.isAdmin && device.owner == Device::Jane ? "1" : "0"}});
        }
        return Answer(document);
    });
    onUser("GET /api/claim/token", [](State&, const HttpRequest&, const User& user) {
        pugi::xml_document document;
        AppendContainer(document, {{"token", "claim+" + user.Token()}});
        return Answer(document);
    });
    onUser("PUT /devices/*", [](State& state, const HttpRequest& request, const User&) {
        Device device{.identifier = QByteArray::fromPercentEncoding(request.wildcards[0]),
                      .name = request.Header("X-Tavu-Device-Name"),
                      .provides = request.Header("X-Tavu-Provides")};
        for (const auto& [name, value] : Address(request.target).query)
            if (name == "Connection[][uri]") device.ways.push_back({QUrl::fromEncoded(value)});
        state.List(device);
        return HttpAnswer();
    });
    onUser("POST /devices/*/*/relay", [](State& state, const HttpRequest& request, const User&) {
        const QByteArray server = QByteArray::fromPercentEncoding(request.wildcards[1]);
        return state.FindDevice(server) ? HttpAnswer() : Refusal(404, "There is no such server");
    });

    ServeSyncItems(onUser);
    ServeFriends(onUser);
    ServeSocialNetworks(onUser);

    onUser("GET /sub/eventsource/*/*", [events = events_](State&, const HttpRequest& request, const User& user) {
        return request.wildcards[0] == Number(user.id) ? events->Answer() : Refusal(403, "That is somebody else's");
    });
    On("POST /events", [events = events_](const HttpRequest& request) {
        events->Write(request.body);
        return HttpAnswer();
    });
    On("DELETE /events", [events = events_](const HttpRequest&) {
        events->HangUp();
        return HttpAnswer();
    });

    onUser("POST /tms/playlists/queue/items", [](State& state, const HttpRequest& request, const User&) {
        const QByteArray link = Address('?' + request.body).Value("url");
        pugi::xml_document document;
        pugi::xml_node entry = document.append_child("playlist-item");
        entry.append_child("name").text() = link.constData();
        entry.append_child("id").text() = state.lists.Add(link);
        return Answer(document);
    });
    onUser("GET /tms/playlists/*/*", [](State& state, const HttpRequest& request, const User&) {
        return state.lists.List(request, request.wildcards[0], request.wildcards[1]);
    });
    onUser("GET /tms/playlists/items/*", [](State& state, const HttpRequest& request, const User&) {
        return state.lists.Describe(request.wildcards[0].toInt());
    });
    onUser("DELETE /tms/playlists/*/items/*", [](State& state, const HttpRequest& request, const User&) {
        return state.lists.Remove(request.wildcards[1].toInt()) ? HttpAnswer() : Refusal(404, "There is no such item");
    });
    for (const bool isWatched : {false, true})
        onUser(isWatched ? "/tms/:/scrobble" : "/tms/:/unscrobble",
               [isWatched](State& state, const HttpRequest& request, const User&) {
                   state.lists.SetWatched(Address(request.target).Value("key"), isWatched);
                   return HttpAnswer();
               });
}

void AccountService::EndSessions(const QByteArray& name) {
    std::scoped_lock lock(state_->mutex);
    if (User* user = state_->Find(name)) ++user->sessions;
}

void AccountService::SetPin(const QByteArray& name, const QByteArray& pin) {
    std::scoped_lock lock(state_->mutex);
    if (User* user = state_->Find(name)) user->pin = pin;
}

void AccountService::List(const Device& device) {
    std::scoped_lock lock(state_->mutex);
    state_->List(device);
}

void AccountService::List(const MediaServer& server, Device::Way::Kind kind, Device::Owner owner) {
    if (owner == Device::Jane) {
        std::scoped_lock lock(state_->mutex);
        if (state_->lists.files.isEmpty()) state_->lists.files = server.Url("/");
        state_->syncLists[server.Identifier()] = server.SyncLists();
    }
    List({.identifier = server.Identifier(),
          .name = server.Name(),
          .ways = {{server.Url(), kind}},
          .isBehindOurAddress = kind == Device::Way::Local,
          .owner = owner});
}

bool AccountService::Register(const MediaServer& server, const QByteArray& claimToken) {
    {
        std::scoped_lock lock(state_->mutex);
        if (!state_->Find([&](const User& user) { return "claim+" + user.Token() == claimToken; })) return false;
    }
    List(server);
    return true;
}

void AccountService::Remove(const QByteArray& identifier) {
    std::scoped_lock lock(state_->mutex);
    std::erase_if(state_->devices, [&](const Device& device) { return device.identifier == identifier; });
}

HttpAnswer AccountService::Refusal(int status, const QByteArray& text) {
    pugi::xml_document document;
    document.append_child("errors").append_child("error").text() = text.constData();
    HttpAnswer answer = Answer(document);
    answer.status = status;
    return answer;
}

}  // namespace StandIn
