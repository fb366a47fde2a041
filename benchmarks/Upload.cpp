// Uploads a file as camera upload does, for a comparison with `curl -T FILE ADDRESS`:
//     UploadBenchmark 18080                            accepts uploads at 127.0.0.2, until it is ended
//     UploadBenchmark http://127.0.0.2:18080 FILE      sends a file there
#include <Foundation/CameraUpload/CameraFileUpload.h>
#include <Foundation/Sync/LocalDatabase.h>
#include <Net/Devices/ConnectionRules.h>

#include <QCoreApplication>
#include <QTcpServer>
#include <QTcpSocket>

#include <sys/resource.h>
#include <cstdio>

namespace {

void Take(QTcpSocket* socket, qint64& missing) {
    while (socket->bytesAvailable() > 0) {
        if (missing == 0) {
            if (!socket->canReadLine()) return;
            QByteArray head = socket->readLine();
            while (!head.endsWith("\r\n\r\n") && socket->canReadLine()) head += socket->readLine();
            const QByteArray name = "content-length: ";
            const auto length = head.toLower().indexOf(name);
            missing = length < 0 ? 0 : head.mid(length + name.size()).split('\r').first().toLongLong();
            if (head.contains("100-continue")) socket->write("HTTP/1.1 100 Continue\r\n\r\n");
        } else {
            missing -= socket->read(missing).size();
        }
        if (missing == 0) socket->write("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
    }
}

int TakeAll(quint16 port) {
    QTcpServer server;
    QObject::connect(&server, &QTcpServer::newConnection, [&] {
        auto* socket = server.nextPendingConnection();
        socket->setReadBufferSize(1 << 20);
        const auto missing = std::make_shared<qint64>(0);
        QObject::connect(socket, &QTcpSocket::readyRead, socket, [=] { Take(socket, *missing); });
        QObject::connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
    });
    return server.listen(QHostAddress("127.0.0.2"), port) ? QCoreApplication::exec() : 1;
}

Async::Task<> SendAsync(QStringList arguments) {
    const QByteArray path = QFile::encodeName(arguments[2]);
    Tavu::LocalDatabase database;  // records which files were uploaded
    co_await database.InitializeAsync();
    const auto connection = std::make_shared<TavuNet::TavuConnection>(QUrl(arguments[1]));
    const Tavu::CameraFileUpload upload{.client = std::make_shared<TavuNet::TavuClient>(connection),
                                        .file = {.diskPath = path,
                                                 .path = arguments[2],
                                                 .relativePath = "film.mp4",
                                                 .fileType = TavuNet::MetadataType::Clip,
                                                 .onDisk = Tavu::FindOnDisk(path).value()}};
    const auto result = co_await upload.RunAsync({});
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    const auto seconds = [](const timeval& time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
    std::printf("result %d  cpu %.2f s  peak %ld MB\n", int(result), seconds(usage.ru_utime) + seconds(usage.ru_stime),
                usage.ru_maxrss / 1024);
    QCoreApplication::quit();
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    Async::Home::Declare();
    if (argc == 2) return TakeAll(quint16(std::atoi(argv[1])));
    if (argc != 3) return 2;
    TavuNet::allowInsecureConnections = TavuNet::AutoDowngradeToInsecureConnection::Always;
    QMetaObject::invokeMethod(qApp, [] { static_cast<void>(SendAsync(qApp->arguments())); }, Qt::QueuedConnection);
    return QCoreApplication::exec();
}
