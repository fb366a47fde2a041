// Compares our listener with nginx: the same clients request a large file in ranges, and small XML answers.
#include <Net/Listener/HttpListener.h>
#include <Net/Listener/RangedAnswer.h>

#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

using namespace TavuNet;

namespace {

constexpr quint16 nginxPort = 42418;
constexpr qint64 filmSize = 1 << 30, rangeSize = 16 << 20;
const QByteArray document = "<MediaContainer>" + QByteArray(400, ' ') + "</MediaContainer>";

quint16 ourPort = 0;

/// Serves the files of a folder, as the handlers for synced media do.
class FilesHandler : public IHttpRequestHandler {
public:
    explicit FilesHandler(const QString& folder) : folder_(folder) {}

    const char* Name() const override { return "FilesHandler"; }
    bool CanHandleRequest(const PathParser&) const override { return true; }
    Async::Task<TavuHttpAnswer> HandleRequestAsync(TavuHttpRequest request, std::stop_token) override {
        if (request.url.path() == "/x.xml") co_return TavuHttpAnswer(200, document);
        co_return AnswerWithFile(request, folder_ + request.url.path());
    }

private:
    const QString folder_;
};

class Client {
public:
    explicit Client(quint16 port) {
        const sockaddr_in server{
            .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {::inet_addr("127.0.0.1")}, .sin_zero = {}};
        if (::connect(socket_, reinterpret_cast<const sockaddr*>(&server), sizeof server))
            qFatal("Nobody answers on port %d", port);
    }
    Client(const Client&) = delete;
    ~Client() { ::close(socket_); }

    void Ask(const std::string& path, const std::string& range = {}) {
        const std::string request = "GET " + path + " HTTP/1.1\r\nHost: a\r\n" + range + "\r\n";
        ::send(socket_, request.data(), request.size(), 0);
        qint64 missing = -1;
        for (qint64 received = 0; missing != 0;) {
            const qint64 size = ::recv(socket_, buffer_.data() + received, buffer_.size() - received, 0);
            if (size <= 0) qFatal("The answer ended early");
            if (missing > 0) {
                missing -= size;
                continue;
            }
            received += size;
            const std::string_view text(buffer_.data(), received);
            if (!text.starts_with("HTTP/1.1 2")) qFatal("%.40s", text.data());
            const std::size_t head = text.find("\r\n\r\n");
            if (head == text.npos) continue;
            missing = std::atoll(&text[text.find("Content-Length: ") + 16]) - (received - qint64(head) - 4);
            received = 0;
        }
    }

private:
    int socket_ = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    std::vector<char> buffer_ = std::vector<char>(1 << 20);
};

void Film(benchmark::State& state, const quint16& port) {
    Client client(port);
    qint64 begin = rangeSize * state.thread_index();
    for (auto _ : state) {
        begin = (begin + rangeSize) % filmSize;
        client.Ask("/film",
                   "Range: bytes=" + std::to_string(begin) + '-' + std::to_string(begin + rangeSize - 1) + "\r\n");
    }
    state.SetBytesProcessed(state.iterations() * rangeSize);
}

void Xml(benchmark::State& state, const quint16& port) {
    Client client(port);
    for (auto _ : state) client.Ask("/x.xml");
    state.SetItemsProcessed(state.iterations());
}

BENCHMARK_CAPTURE(Film, Nginx, nginxPort)->Threads(1)->Threads(10)->UseRealTime();
BENCHMARK_CAPTURE(Film, Tavu, ourPort)->Threads(1)->Threads(10)->UseRealTime();
BENCHMARK_CAPTURE(Xml, Nginx, nginxPort)->Threads(10)->UseRealTime();
BENCHMARK_CAPTURE(Xml, Tavu, ourPort)->Threads(10)->UseRealTime();

void Write(const QString& path, const QByteArray& content, qint64 size) {
    QFile file(path);
    if (!file.open(QFile::WriteOnly)) qFatal("Cannot write %s", qPrintable(path));
    while (file.size() < size) file.write(content);
}

}  // namespace

int main(int argc, char** argv) {
    qputenv("QT_NO_THREADED_GLIB", "1");  // as Tavu does
    QCoreApplication application(argc, argv);
    Async::Home::Declare();
    const QTemporaryDir folder;
    QFile::setPermissions(folder.path(), QFile::Permissions(0x7555));  // nginx reads it as another user
    Write(folder.filePath("film"), QByteArray(1 << 20, 'a'), filmSize);
    Write(folder.filePath("x.xml"), document, document.size());
    Write(folder.filePath("nginx.conf"),
          "daemon off; pid nginx.pid; error_log nginx.err crit; worker_processes 4; events {}\n"
          "http { access_log off; sendfile on; sendfile_max_chunk 1m; tcp_nopush on; keepalive_requests 1000000;\n"
          "client_body_temp_path tmp; proxy_temp_path tmp; fastcgi_temp_path tmp; uwsgi_temp_path tmp;\n"
          "scgi_temp_path tmp; server { listen 127.0.0.1:" +
              QByteArray::number(nginxPort) + "; root .; } }\n",
          1);
    QProcess nginx;
    nginx.start("nginx", {"-p", folder.path(), "-c", "nginx.conf"});
    if (!nginx.waitForStarted()) qFatal("This takes the package nginx-light");
    std::this_thread::sleep_for(std::chrono::seconds(1));

    const HttpListener listener({Async::Make<FilesHandler>(folder.path())}, 0);
    ourPort = listener.Port();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    nginx.terminate();
    nginx.waitForFinished();
}
