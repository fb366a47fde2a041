#include "AudioLink.h"

#include <Async/Cancellation.h>
#include <Async/Scope.h>
#include <Foundation/Storage/XmlSerialization.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Tracing/Log.h>
#include <Platform/Storage/Folders.h>

#include <sys/socket.h>
#include <unistd.h>
#include <QCryptographicHash>
#include <QDataStream>
#include <QDir>
#include <QPointer>

#include <csignal>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log linkLog{"AudioLink"};
/// In bytes. A selection of ten thousand tracks takes about a megabyte.
constexpr quint32 LongestFrame = 64 * 1024 * 1024;
constexpr auto streamVersion = QDataStream::Qt_6_0;
constexpr qsizetype LongestTrace = 2000;
constexpr auto LongestEnd = 2s;
/// This frame never changes: player processes of all versions end when they receive it.
const QByteArray endFrame("\0\0\0\x0a\2\5\0\0\0\0\0\0\0\0", 14);

template <class Messages, std::size_t index = 0>
Messages MakeMessage(std::size_t wanted) {
    if constexpr (index + 1 < std::variant_size_v<Messages>)
        if (wanted != index) return MakeMessage<Messages, index + 1>(wanted);
    return Messages(std::in_place_index<index>);
}

/// None when the message is invalid.
template <class Messages>
std::optional<Messages> ReadMessage(quint8 index, QByteArray content) {
    if (index >= std::variant_size_v<Messages>) return std::nullopt;
    auto message = MakeMessage<Messages>(index);
    QBuffer xml(&content);
    xml.open(QIODevice::ReadOnly);
    try {
        std::visit([&](auto& each) { Saved::Read(xml, each); }, message);
    } catch (const XmlException&) {
        return std::nullopt;
    }
    return message;
}

template <class Messages>
QByteArray ToXml(const Messages& message) {
    return std::visit([](const auto& each) { return XmlSerialization::ToXml(each); }, message);
}

template <class Messages>
std::string_view GetName(const Messages& message) {
    return std::visit([](const auto& each) { return GetSavedTag<std::remove_cvref_t<decltype(each)>>().name; },
                      message);
}

template <class Messages>
QString ToTrace(const Messages& message, qint64 id) {
    const QByteArray xml = ToXml(message);
    const auto begin = xml.indexOf('>') + 1;
    const QByteArrayView content = QByteArrayView(xml).sliced(begin, std::max(xml.lastIndexOf('<') - begin, 0LL));
    const std::string_view name = GetName(message);
    QList<std::pair<QString, QString>> texts{
        {QString::fromUtf8(name), QString::fromUtf8(content.first(std::min(content.size(), LongestTrace)))}};
    if (id) texts.emplaceBack("MessageId", QString::number(id, 16).toUpper());
    return ToTraceString(texts);
}

}  // namespace

std::string_view NameOf(const AudioRequest::Any& request) { return GetName(request); }
QString ToTraceString(const AudioRequest::Any& request, qint64 id) { return ToTrace(request, id); }
QString ToTraceString(const AudioNews::Any& news, qint64 id) { return ToTrace(news, id); }

QString AudioLink::Address(int version) {
    const QByteArray files = QCryptographicHash::hash(Platform::DataFolder().toUtf8(), QCryptographicHash::Sha1);
    const QString address = Platform::RuntimeFolder() + "/audio-" + files.toHex().left(8);
    // The first version had no number in its address.
    return version ? address + '-' + QString::number(version) : address;
}

Async::Task<> AudioLink::EndOtherVersionsAsync(std::stop_token token) {
    const QFileInfo first(Address(0));
    for (const QString& name : first.dir().entryList({first.fileName() + '*'}, QDir::System)) {
        const QString address = first.dir().filePath(name);
        if (address == Address()) continue;
        QLocalSocket socket;
        socket.connectToServer(address);
        if (socket.state() != QLocalSocket::ConnectedState) continue;
        linkLog.Info("Ending the music player of another version at {0}", name);
        Async::Scope wait(token);
        wait.EndAfter(LongestEnd);
        const auto end = Async::Emitted(&socket, &QLocalSocket::disconnected, wait.Token());
        socket.write(endFrame);
        socket.flush();
        co_await end.Ended();
    }
}

AudioLink::AudioLink(QLocalSocket* socket) : socket_(*socket) {
    std::signal(SIGPIPE, SIG_IGN);  // writing to a closed connection must not end this process
    socket->setParent(this);
    connect(socket, &QLocalSocket::readyRead, this, &AudioLink::Read);
    connect(socket, &QLocalSocket::disconnected, this, &AudioLink::closed);
    if (IsOfThisUser()) return;
    linkLog.Error("A program of another user was refused");
    socket->abort();
}

bool AudioLink::IsOfThisUser() const {
    ucred peer{};
    socklen_t size = sizeof peer;
    return getsockopt(int(socket_.socketDescriptor()), SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 &&
           peer.uid == geteuid();
}

qsizetype AudioLink::WriteNow(const QByteArray& frame) {
    if (socket_.bytesToWrite() > 0) return 0;
    const auto written =
        send(int(socket_.socketDescriptor()), frame.data(), std::size_t(frame.size()), MSG_DONTWAIT | MSG_NOSIGNAL);
    if (written >= 0) return written;
    return errno == EAGAIN ? 0 : frame.size();  // the other side has closed the connection
}

void AudioLink::Write(const QByteArray& frame) {
    if (!IsOpen()) return;
    socket_.write(frame.sliced(WriteNow(frame)));
    socket_.flush();  // this process may end right after the message
}

template <class Messages>
void AudioLink::Write(Kind kind, const Messages& message, qint64 id) {
    const QByteArray xml = ToXml(message);
    QByteArray frame;
    QDataStream content(&frame, QIODevice::WriteOnly);
    content.setVersion(streamVersion);
    content << quint32(0) << quint8(kind) << quint8(message.index()) << id << xml;
    content.device()->seek(0);
    content << quint32(frame.size() - qsizetype(sizeof(quint32)));
    Write(frame);
}

void AudioLink::Send(const AudioRequest::Any& request, qint64 id) { Write(Kind::Request, request, id); }
void AudioLink::Send(const AudioNews::Any& news, qint64 id) { Write(Kind::News, news, id); }
void AudioLink::SendEnd() { Write(endFrame); }

void AudioLink::Read() {
    // Reads all complete frames before handling any: when the other side has closed the connection, answering one frame
    // would lose those behind it.
    QList<QByteArray> frames;
    for (QByteArray head; (head = socket_.peek(sizeof(quint32))).size() == qsizetype(sizeof(quint32));) {
        quint32 size = 0;
        QDataStream(head) >> size;
        if (size == 0 || size > LongestFrame) {
            linkLog.Error("A frame of {0} bytes", size);
            return Close();
        }
        if (socket_.bytesAvailable() < qint64(size + sizeof(quint32))) break;
        socket_.skip(sizeof(quint32));
        frames << socket_.read(size);
    }
    const QPointer<AudioLink> self(this);  // a handler of a frame may delete this object
    for (const QByteArray& frame : frames) {
        if (!self || TakeFrame(frame)) continue;
        linkLog.Error("A frame that makes no sense");
        return Close();
    }
}

bool AudioLink::TakeFrame(const QByteArray& frame) {
    if (frame == endFrame.sliced(sizeof(quint32))) {
        emit endRequested();
        return true;
    }
    QDataStream content(frame);
    content.setVersion(streamVersion);
    quint8 kind = 0, index = 0;
    qint64 id = 0;
    QByteArray xml;
    content >> kind >> index >> id >> xml;
    if (content.status() != QDataStream::Ok || !content.atEnd()) return false;
    if (kind == quint8(Kind::Request)) {
        const auto request = ReadMessage<AudioRequest::Any>(index, xml);
        if (request) emit requested(*request, id);
        return request.has_value();
    }
    const auto news = kind == quint8(Kind::News) ? ReadMessage<AudioNews::Any>(index, xml) : std::nullopt;
    if (news) emit newsReceived(*news, id);
    return news.has_value();
}

}  // namespace Tavu
