// tavu-media-decision SERVER KEY               which files of an item would play, how, and from which address
// tavu-media-decision SERVER KEY QUALITY       the same at a quality: "2Mbps 720p"
// tavu-media-decision … --network metered      on a network that costs money; or "roaming", "over-limit"
// tavu-media-decision … --subtitles 3          with these subtitles selected, by the id of their stream
// tavu-media-decision … --from 90              begins after so many seconds
// tavu-media-decision … --play                 hands each address to mpv, for a few seconds
//
// It reads and writes no settings of the user.
#include <Foundation/Display/DisplayInfoService.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/MediaDecision/MediaDecisionEngine.h>
#include <Foundation/MediaDecision/PartPlaybackQualityDecisionEngine.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Requests/DefaultHttpHeaders.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Services/ServiceRepository.h>
#include <Platform/Network/OpenSsl.h>
#include <Support/FakeNetwork.h>

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <cstdio>

using namespace Tavu;
using namespace TavuNet;

namespace {

struct Question {
    QString server;
    QString key;
    QString quality;
    QString subtitles;
    std::chrono::seconds from{};
    bool plays = false;
};

void Print(const char* name, const QString& value) {
    if (!value.isEmpty()) std::printf("  %-12s %s\n", name, qPrintable(value));
}

/// Asks in the terminal, as the window does in a dialog.
Async::Task<NetworkUsageOptIn> AskAsync(NetworkBehavior) {
    std::printf("This network costs money. 0 plays nothing, 1 plays with limited quality, 2 with full quality: ");
    std::fflush(stdout);
    int answer = 0;
    if (std::scanf("%d", &answer) != 1) answer = 0;
    std::puts("");
    co_return static_cast<NetworkUsageOptIn>(std::clamp(answer, 0, 2));
}

/// Adds the server at this address to the server manager.
Async::Task<TavuClient::Pointer> ConnectAsync(QString address) {
    const auto stranger = std::make_shared<TavuConnection>(QUrl(address));
    const auto answer = co_await stranger->TestConnectionAsync(TestForce::Always, {});
    if (!answer) throw TavuException("No server answers at " + address);
    const auto server = std::make_shared<TavuServer>(answer->Get("machineIdentifier"));
    server->isOnOurNetwork = true;
    const auto connection = std::make_shared<TavuConnection>(QUrl(address));
    server->AddOrReplaceConnection(connection);
    TavuServerManager::Current()->AddServer(server);
    // A server's capabilities are learnt when a connection to it begins to work.
    co_await connection->TestConnectionAsync(TestForce::Always, {});
    co_return TavuClient::FromServer(server->id);
}

void SelectSubtitles(const TavuItem& item, const QString& id) {
    for (const auto& media : item.Media())
        for (const auto& part : media->Parts())
            for (const auto& stream : part->Streams())
                if (stream->Type() == TavuStreamType::Subtitle) stream->SetSelected(stream->Get("id") == id);
}

Async::Task<> ShowPartAsync(std::shared_ptr<PartDecision> part, Question question, QString session) {
    const auto policies = Async::Make<PartPlaybackQualityDecisionEngine>(&AskAsync);
    const auto plan = co_await policies->ChooseQualityAsync(part);
    std::printf("Part %d: %s\n", part->partIndex + 1,
                !plan->play        ? "not played"
                : part->directPlay ? "direct"
                                   : "converted");
    if (!plan->play) co_return;
    if (const auto& info = part->transcodeInfo) {
        Print("because", info->transcodeReason);
        Print("video", info->remuxVideoGuess ? "copied" : info->transcodeVideoReason);
        Print("audio", info->remuxAudioGuess ? "copied" : info->transcodeAudioReason);
    }
    Print("subtitles", part->subtitles);
    if (part->videoQuality) Print("quality", part->videoQuality->name);
    Print("resolution", part->resolution.ToString());

    const auto source = co_await plan->GetMediaSourceAndClientAsync(session, question.from, {});
    if (!source) co_return;
    Print("address", source->address);
    std::fflush(stdout);
    if (question.plays)
        QProcess::execute(
            "mpv", {"--no-config", "--vo=null", "--ao=null", "--length=3", "--term-status-msg=", source->address});
}

Async::Task<> ShowAsync(Question question) {
    const auto client = co_await ConnectAsync(question.server);
    const auto container = co_await client->GetContainerAsync(question.key);
    if (container->Children().empty()) throw TavuException("Nothing is at " + question.key);
    const auto item = container->Children().front();
    if (!question.subtitles.isEmpty()) SelectSubtitles(*item, question.subtitles);

    const auto engine = Async::Make<MediaDecisionEngine>(item);
    for (const VideoQuality& quality : VideoQuality::Qualities())
        if (quality.name == question.quality) engine->videoQuality = quality;
    const MediaChoice choice = co_await engine->ChooseMediaAsync({}, {});
    choice.ThrowIfInaccessible({});
    std::printf("%s: %s\n", qPrintable(item->GetTitle()), qPrintable(choice.ToString()));
    const QString session = UniversalTranscode::CreateNewSessionId();
    for (const auto& part : choice.parts) co_await ShowPartAsync(part, question, session);
}

Async::Task<> RunAsync(Question question) {
    int result = 0;
    try {
        co_await ShowAsync(question);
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
    Platform::KeepOpenSslToTheEnd();
    QCoreApplication application(argc, argv);
    Async::Home::Declare();

    const QCommandLineOption network("network", "What the network costs.", "cost");
    const QCommandLineOption subtitles("subtitles", "The selected subtitles.", "id");
    const QCommandLineOption from("from", "Where to begin.", "seconds");
    const QCommandLineOption play("play", "Plays it.");
    QCommandLineParser options;
    options.addHelpOption();
    options.addOptions({network, subtitles, from, play});
    options.addPositionalArgument("server", "Its address.");
    options.addPositionalArgument("key", "The path of the item: /library/metadata/7");
    options.addPositionalArgument("quality", "\"2Mbps 720p\"", "[quality]");
    options.process(application);
    const QStringList words = options.positionalArguments();
    if (words.size() < 2) options.showHelp(2);

    const QString cost = options.value(network);
    const FakeNetwork line(
        {.internetConnection = Platform::ConnectionProfile{
             .isMetered = cost == "metered", .isRoaming = cost == "roaming", .isOverDataLimit = cost == "over-limit"}});
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
    ServiceRepository::RegisterService<IDisplayInfoService>(std::make_shared<DisplayInfoService>());
    const EventManager events;
    auto preferences = Async::Make<Preferences>(MediaResolution{1920, 1080});
    SetDefaultHttpHeaders(*preferences);
    const TavuServerManager manager;

    const Question question{words[0],
                            words[1],
                            words.value(2),
                            options.value(subtitles),
                            std::chrono::seconds(options.value(from).toInt()),
                            options.isSet(play)};
    QMetaObject::invokeMethod(&application, [&] { static_cast<void>(RunAsync(question)); }, Qt::QueuedConnection);
    const int result = QCoreApplication::exec();
    preferences.reset();
    Async::Home::Leave(std::chrono::seconds(1));
    return result;
}
