#include "AccountService.h"
#include "Collector.h"
#include "Player.h"

#include <Platform/Process/Process.h>
#include <Support/Beacon.h>

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QProcess>

#include <sys/prctl.h>
#include <csignal>
#include <cstdio>

/// Runs the stand-in servers until the process is ended, or as long as the program that the arguments name.
int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    const QCommandLineOption address("address", "Loopback address to listen on.", "address", "127.0.0.2");
    const QCommandLineOption port("port", "Port to listen on, or 0 for any.", "port", "32400");
    const QCommandLineOption announced("announced", "Announces the server on the local network until Ctrl+C.");
    const QCommandLineOption films("films", "Adds a library section with this many films.", "count", "0");
    const QCommandLineOption photos("photos", "Adds a library section with this many photos.", "count", "0");
    const QCommandLineOption age("as-version", "Behaves like this server version, such as 0.9.8.1.", "version",
                                 StandIn::Traits().version);
    const QCommandLineOption secure("secure", "Uses HTTPS, with a certificate from the tests' own authority.");
    const QCommandLineOption account("account",
                                     "Also runs the account service on 127.0.0.3 at this port, and a second server "
                                     "outside the home network.",
                                     "port");
    const QCommandLineOption unclaimed(
        "unclaimed", "With --account, also runs a server without an owner on 127.0.0.6 at this port.", "port");
    const QCommandLineOption metrics("metrics",
                                     "Also collects usage events on 127.0.0.5 at this port, and prints them.", "port");
    const QCommandLineOption player("player", "Also runs a player on 127.0.0.7 at this port. The server lists it.",
                                    "port");
    const QCommandLineOption refused("refused", "With --metrics, refuses the request with this number.", "number");
    QCommandLineParser options;
    options.setApplicationDescription("A media server for tests, with invented films, shows, music and photos.");
    options.setOptionsAfterPositionalArgumentsMode(QCommandLineParser::ParseAsPositionalArguments);
    options.addHelpOption();
    options.addOptions(
        {address, port, secure, announced, films, photos, age, account, unclaimed, metrics, player, refused});
    options.addPositionalArgument(
        "program", "Runs this program, with the server's address in TAVU_SERVER, and exits when it ends.",
        "[program [arguments]]");
    options.process(application);

    const auto at = [&](const QString& address, const QCommandLineOption& port) {
        return HttpServer::Place{
            .address = address, .port = options.value(port).toUShort(), .isSecure = options.isSet(secure)};
    };
    StandIn::MediaServer server(at(options.value(address), port), {.films = options.value(films).toInt(),
                                                                   .photos = options.value(photos).toInt(),
                                                                   .version = options.value(age).toLatin1(),
                                                                   .convertedFilm = 0});
    std::optional<StandIn::MediaServer> cabin;
    std::optional<StandIn::AccountService> home;
    std::optional<StandIn::MediaServer> cellar;
    if (options.isSet(account)) {
        server.Instruct("conversion?seconds=5");  // so that people see how sync waits for conversions
        cabin.emplace(at("127.0.0.4", port), StandIn::Traits{.name = "Cabin"});
        home.emplace(at("127.0.0.3", account));
        home->List(server);
        home->List(*cabin, StandIn::AccountService::Device::Way::Remote);
        const auto claim = [&](const auto& server, const QByteArray& token) { return home->Register(server, token); };
        if (options.isSet(unclaimed))
            cellar.emplace(at("127.0.0.6", unclaimed), StandIn::Traits{.name = "Cellar", .registration = claim});
    }
    std::optional<StandIn::Collector> collector;
    if (options.isSet(metrics)) {
        collector.emplace(at("127.0.0.5", metrics), [](const QByteArray& events) {
            std::puts(events.constData());
            std::fflush(stdout);
        });
        if (options.isSet(refused)) collector->Refuse(options.value(refused).toInt(), 503);
    }
    std::optional<StandIn::Player> den;
    if (options.isSet(player)) {
        den.emplace(at("127.0.0.7", player));
        server.On("/clients", den->Listing());
    }
    const QByteArray url = server.Url().toEncoded();
    QStringList arguments = options.positionalArguments();
    if (arguments.isEmpty()) {
        std::puts(url.constData());
        std::fflush(stdout);
        if (!options.isSet(announced)) return QCoreApplication::exec();

        Beacon beacon(server.Announcement(),
                      {.address = options.value(address), .searchPort = 32414, .announcementPort = 32415});
        Platform::FollowTerminationSignals([] { QCoreApplication::quit(); });
        beacon.Announce("HELLO");
        const int status = QCoreApplication::exec();
        beacon.Announce("BYE");
        return status;
    }

    qputenv("TAVU_SERVER", url);
    QProcess program;
    program.setProcessChannelMode(QProcess::ForwardedChannels);
    program.setInputChannelMode(QProcess::ForwardedInputChannel);
    program.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGTERM); });
    program.start(arguments.takeFirst(), arguments);
    if (!program.waitForFinished(-1)) qCritical("%s", qPrintable(program.errorString()));
    return program.exitStatus() == QProcess::NormalExit ? program.exitCode() : 1;
}
