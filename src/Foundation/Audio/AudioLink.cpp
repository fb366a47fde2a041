#include "AudioLink.h"

#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Tracing/TavuTrace.h>
#include <Platform/Storage/Folders.h>

#include <sys/socket.h>
#include <unistd.h>
#include <QCryptographicHash>
#include <QDataStream>
#include <QPointer>

#include <cmath>
#include <csignal>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto linkTag = "AudioLink";
/// A selection of ten thousand tracks is a megabyte.
constexpr quint32 LongestFrame = 64 * 1024 * 1024;
constexpr auto streamVersion = QDataStream::Qt_6_0;
constexpr qsizetype LongestTrace = 2000;

template <class Enum>
std::optional<Enum> ToEnum(quint8 number, Enum last) {
    return number <= quint8(last) ? std::optional(static_cast<Enum>(number)) : std::nullopt;
}

void Put(QDataStream& content, const auto& value) { content << value; }
void Put(QDataStream& content, const ValueSet& message) {
    for (const auto& [key, value] : message) content << key << value.value_or(QString());
}

}  // namespace

QString ToTraceString(const ValueSet& values) {
    QList<std::pair<QString, QString>> texts;
    for (const auto& [key, value] : values) texts.emplaceBack(key, value.value_or(QString()).left(LongestTrace));
    return ToTraceString(texts);
}

QString AudioLink::Address() {
    const QByteArray files = QCryptographicHash::hash(Platform::DataFolder().toUtf8(), QCryptographicHash::Sha1);
    return Platform::RuntimeFolder() + "/audio-" + files.toHex().left(8);
}

AudioLink::AudioLink(QLocalSocket* socket) : socket_(*socket) {
    std::signal(SIGPIPE, SIG_IGN);  // whoever ends at the other side must not take this process along
    socket->setParent(this);
    connect(socket, &QLocalSocket::readyRead, this, &AudioLink::Read);
    connect(socket, &QLocalSocket::disconnected, this, &AudioLink::closed);
    if (IsOfThisUser()) return;
    TavuTrace::Error("[{0}] - A program of another user was refused", linkTag);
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
    return errno == EAGAIN ? 0 : frame.size();  // nobody is there to hear it
}

template <class... Values>
void AudioLink::Write(Kind kind, const Values&... values) {
    if (!IsOpen()) return;
    QByteArray frame;
    QDataStream content(&frame, QIODevice::WriteOnly);
    content.setVersion(streamVersion);
    content << quint32(0) << quint8(kind);
    (Put(content, values), ...);
    content.device()->seek(0);
    content << quint32(frame.size() - qsizetype(sizeof(quint32)));
    socket_.write(frame.sliced(WriteNow(frame)));
    socket_.flush();  // it may be the last thing that this process does
}

void AudioLink::Send(const ValueSet& message) { Write(Kind::Message, message); }

void AudioLink::Send(const AudioPlayerStatus& status) {
    Write(Kind::Status, quint8(status.state), qint64(status.position.count()), qint64(status.duration.count()),
          status.isMuted);
}

void AudioLink::Send(const AudioPlayerCommand& command) { Write(Kind::Command, quint8(command.kind), command.value); }

void AudioLink::Read() {
    // All that is there, at first: when the other side has gone, an answer to one frame would lose those behind it.
    QList<QByteArray> frames;
    for (QByteArray head; (head = socket_.peek(sizeof(quint32))).size() == qsizetype(sizeof(quint32));) {
        quint32 size = 0;
        QDataStream(head) >> size;
        if (size == 0 || size > LongestFrame) {
            TavuTrace::Error("[{0}] - A frame of {1} bytes", linkTag, size);
            return Close();
        }
        if (socket_.bytesAvailable() < qint64(size + sizeof(quint32))) break;
        socket_.skip(sizeof(quint32));
        frames << socket_.read(size);
    }
    const QPointer<AudioLink> self(this);  // who hears of a frame may end the connection
    for (const QByteArray& frame : frames) {
        if (!self || TakeFrame(frame)) continue;
        TavuTrace::Error("[{0}] - A frame that makes no sense", linkTag);
        return Close();
    }
}

bool AudioLink::TakeFrame(const QByteArray& frame) {
    QDataStream content(frame);
    content.setVersion(streamVersion);
    quint8 kind = 0;
    content >> kind;
    const auto isWhole = [&] { return content.status() == QDataStream::Ok && content.atEnd(); };
    switch (ToEnum(kind, Kind::Command).value_or(Kind::Command)) {
        case Kind::Message: {
            ValueSet message;
            while (!content.atEnd() && content.status() == QDataStream::Ok) {
                QString key, value;
                content >> key >> value;
                message.emplace_back(key, value.isNull() ? std::nullopt : std::optional(value));
            }
            if (!isWhole()) return false;
            emit received(message);
            return true;
        }
        case Kind::Status: {
            quint8 state = 0;
            qint64 position = 0, duration = 0;
            bool isMuted = false;
            content >> state >> position >> duration >> isMuted;
            const auto known = ToEnum(state, AudioPlayerStatus::State::Stopped);
            if (!isWhole() || !known) return false;
            emit statusChanged(
                {*known, std::chrono::milliseconds(position), std::chrono::milliseconds(duration), isMuted});
            return true;
        }
        case Kind::Command: {
            quint8 command = 0;
            double value = 0;
            content >> command >> value;
            const auto known = ToEnum(command, AudioPlayerCommand::Kind::Shutdown);
            if (kind != quint8(Kind::Command) || !isWhole() || !known || !std::isfinite(value)) return false;
            emit commanded({*known, value});
            return true;
        }
    }
    return false;
}

}  // namespace Tavu
