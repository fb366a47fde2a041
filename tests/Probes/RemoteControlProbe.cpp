// tavu-remote-control PLAYER SERVER            controls the player at one address with media of the server at another
//
// It executes commands from standard input, one a line:
//
//     play /library/sections/1/all?type=1 3    plays this list from its fourth item on
//     seek 90                                  seconds
//     pause                                    or play, stop, skipNext, skipPrevious, stepForward, stepBack
//     poll                                     asks for its timelines, instead of waiting for them
//     wait 5                                   seconds
//
// It prints every timeline of the player, and the play queue as the controller knows it. It reads and writes no
// settings of the user.
#include <Foundation/OtherPlayers/HttpTimelineRequestHandler.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/RemotePlayQueueManager.h>
#include <Foundation/Process.h>
#include <Foundation/Servers/OpenServer.h>
#include <Net/Devices/Addresses.h>
#include <Net/Listener/HttpListener.h>

#include <Foundation/Pages/ShownPage.h>

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QTemporaryDir>

#include <cstdio>
#include <iostream>

using namespace Tavu;
using namespace TavuNet;

namespace {

void Print(const TimelineDataContainer& timelines) {
    for (const MediaType type : TimelineDataContainer::SupportedMediaTypes) {
        const auto& timeline = timelines.GetTimeline(type);
        if (!timeline || timeline->key.isEmpty()) continue;
        const auto queue = PlayQueueManager::Get()->GetPlayQueue(type);
        const auto item = queue ? queue->SelectedItem() : nullptr;
        std::printf(
            "%s %s %s at %.1f s; queue: %s\n", std::string(EnumName(type)).c_str(),
            timeline->playState ? std::string(EnumName(*timeline->playState)).c_str() : "?", qPrintable(timeline->key),
            double(timeline->position.value_or(std::chrono::milliseconds()).count()) / 1000,
            item ? qPrintable(QStringLiteral("%1, one of %2").arg(item->GetTitle()).arg(queue->ItemCount())) : "none");
    }
}

Async::Task<RemotePlayer> FindPlayerAsync(QString address) {
    const auto connection = std::make_shared<TavuConnection>(QUrl(address));
    const auto resources = co_await TavuClient(connection).GetContainerAsync("/resources");
    if (resources->Children().empty()) throw TavuException("There is no player at " + address);
    const auto player = std::make_shared<TavuPlayer>(resources->Children().front()->Get("machineIdentifier"));
    player->AddOrReplaceConnection(connection);
    TavuServerManager::Current()->AddPlayer(player);
    co_await player->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::AllAreDone, {});
    co_return player;
}

Async::Task<> PlayAsync(RemotePlayer player, QString path, std::size_t index) {
    const auto items = co_await TavuClient::FromPrimaryServer()->GetContainerAsync(path);
    if (index >= items->Children().size()) throw TavuException("There is no such item");
    const auto queue = co_await ApplicationPlayQueueManager::Current()->CreatePlayQueueAsync(
        {.container = items, .selectedItem = items->Children()[index]});
    const auto client = CreateRemoteControlClient(player, queue->Type());
    co_await client->PlayMediaAsync(queue->GetContainer(), queue->SelectedItem(), client->GetNextCommandId());
}

Async::Task<> ExecuteAsync(RemotePlayer player, QStringList words) {
    const QString command = words[0], value = words.value(1);
    const auto client = CreateRemoteControlClient(player, MediaType::Video);
    if (command == "play" && !value.isEmpty()) co_await PlayAsync(player, value, words.value(2).toUInt());
    else if (command == "wait") co_await Async::Delay(std::chrono::seconds(value.toInt()));
    else if (command == "poll") Print(co_await client->PollAsync(nullptr, {}, client->GetNextCommandId()));
    else if (command == "seek")
        co_await client->SeekToAsync(std::chrono::duration<double>(value.toDouble()), client->GetNextCommandId());
    else co_await client->SendPlaybackCommandAsync(command, client->GetNextCommandId());
}

/// Prints the error when the player refuses a command.
Async::Task<> TryExecuteAsync(RemotePlayer player, QStringList words) {
    try {
        co_await ExecuteAsync(player, words);
    } catch (const TavuException& failure) {
        std::printf("%s: %s\n", qPrintable(words[0]), failure.what());
    }
}

Async::Task<> RunAsync(QString playerAddress, QString serverAddress) {
    const auto playQueues =
        Async::Make<ApplicationPlayQueueManager>(*Preferences::Current(), *TavuServerManager::Current());
    const auto players = Async::Make<PlayerSubscriptionManager>(*EventManager::Current(), Async::Clock::Current());
    const auto mirror = Async::Make<RemotePlayQueueManager>(*players, *EventManager::Current());
    QObject::connect(players.get(), &PlayerSubscriptionManager::timelineReceived, players.get(), &Print);
    QObject::connect(
        EventManager::Current(), &EventManager::selectedPlayerChanged, players.get(),
        [](const auto&, const auto& now) { std::printf("player: %s\n", now ? qPrintable(now->name) : "none"); });
    int result = 0;
    try {
        co_await OpenServerAsync(serverAddress, {});
        const auto player = co_await FindPlayerAsync(playerAddress);
        co_await players->SubscribeAsync(player);
        for (std::string line; co_await Async::RunInBackground([&] { return bool(std::getline(std::cin, line)); });)
            if (const auto words = QString::fromStdString(line).split(' ', Qt::SkipEmptyParts); !words.isEmpty())
                co_await TryExecuteAsync(player, words);
        co_await players->UnsubscribeAsync();
    } catch (const std::exception& failure) {
        std::fprintf(stderr, "%s\n", failure.what());
        result = 1;
    }
    QCoreApplication::exit(result);
}

}  // namespace

int main(int argc, char** argv) {
    const QTemporaryDir home;
    for (const char* folder : {"XDG_DATA_HOME", "XDG_STATE_HOME", "XDG_CACHE_HOME", "XDG_CONFIG_HOME"})
        qputenv(folder, QFile::encodeName(home.filePath(folder)));
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    QCoreApplication application(argc, argv);
    QCommandLineParser options;
    options.addHelpOption();
    options.addPositionalArgument("player", "Its address: http://127.0.0.7:32433");
    options.addPositionalArgument("server", "Its address.");
    options.process(application);
    const QStringList addresses = options.positionalArguments();
    if (addresses.size() != 2) options.showHelp(1);

    Process process(ProcessRole::Window, LogIdentifier::Tavu);
    const auto page = Async::Make<ShownPage>();
    PageNavigation::SetCurrentPage(page.get(), {});
    const HttpListener listener({Async::Make<HttpTimelineRequestHandler>()}, 0);
    SetSelfServerPort(listener.Port());
    static_cast<void>(RunAsync(addresses[0], addresses[1]));
    return QCoreApplication::exec();
}
