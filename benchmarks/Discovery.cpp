#include <Net/Devices/Addresses.h>
#include <Net/Discovery/BcnServer.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <benchmark/benchmark.h>

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

using namespace TavuNet;

namespace {

constexpr quint16 ourPort = 42414, plainPort = 42416;
const std::string answer =
    "HTTP/1.0 200 OK\r\nContent-Type: tavu/media-server\r\nName: Attic\r\nPort: 32400\r\nResource-Identifier: a1b2\r\n"
    "Version: 3.2.0.14-1a2b3c\r\n";

/// A socket without an event loop.
class Socket {
public:
    Socket(const char* address, quint16 port) {
        const sockaddr_in own = At(address, port);
        if (::bind(socket_, reinterpret_cast<const sockaddr*>(&own), sizeof own)) qFatal("port %d is taken", port);
    }
    Socket(const Socket&) = delete;
    ~Socket() { ::close(socket_); }

    void Send(const std::string& message, quint16 port) { SendTo(message, At("127.0.0.1", port)); }
    void Reply(const std::string& message) { SendTo(message, from_); }
    void Receive() {
        std::array<char, 2048> message;
        socklen_t size = sizeof from_;
        ::recvfrom(socket_, message.data(), message.size(), 0, reinterpret_cast<sockaddr*>(&from_), &size);
    }

private:
    static sockaddr_in At(const char* address, quint16 port) {
        return {.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {::inet_addr(address)}, .sin_zero = {}};
    }
    void SendTo(const std::string& message, const sockaddr_in& to) {
        ::sendto(socket_, message.data(), message.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    }

    int socket_ = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    sockaddr_in from_{};
};

/// The time from a search to its answer, when so many answers of other servers arrive just before it.
void Ask(benchmark::State& state, quint16 port, int answers) {
    Socket other("127.0.0.2", 0);
    for (auto _ : state) {
        for (int i = 0; i < answers; ++i) other.Send(answer, port);
        other.Send("M-SEARCH * HTTP/1.0\r\n", port);
        other.Receive();
    }
}

BENCHMARK_CAPTURE(Ask, PlainSocket, plainPort, 0)->UseRealTime();
BENCHMARK_CAPTURE(Ask, Tavu, ourPort, 0)->UseRealTime();
/// Thirty servers answer a search, each three times. This is the longest time that their answers keep the main thread
/// busy.
BENCHMARK_CAPTURE(Ask, TavuWhileThirtyServersAnswer, ourPort, 90)->UseRealTime();

}  // namespace

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    Async::Home::Declare();
    TavuDefaultHttpHeaders self;
    self.clientIdentifier = "c3d4";
    self.deviceName = "Desk";
    self.version = "1.2.3";
    TavuDefaultHttpHeaders::SetCurrent(self);
    SetSelfServerPort(32500);

    Async::Clock clock;
    const BcnPlace nowhereElse{ourPort, ourPort + 1, [] { return QList<LanAddress>(); }};
    const auto servers = Async::Make<BcnServer>(clock, nowhereElse);
    LogExceptionIfFaulted(servers->OpenAsync());
    while (!servers->IsOpen()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    servers->SetAdvertise(true);

    std::thread([] {
        for (Socket plain("127.0.0.1", plainPort);;) {
            plain.Receive();
            plain.Reply(answer);
        }
    }).detach();
    benchmark::Initialize(&argc, argv);
    std::thread measuring([] {
        benchmark::RunSpecifiedBenchmarks();
        QMetaObject::invokeMethod(qApp, &QCoreApplication::quit, Qt::QueuedConnection);
    });
    QCoreApplication::exec();
    measuring.join();
    std::_Exit(0);  // the plain socket still listens
}
