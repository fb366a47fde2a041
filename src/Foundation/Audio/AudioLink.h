#pragma once

#include "AudioMessages.h"

#include <Async/Task.h>

#include <QLocalSocket>

namespace Tavu {

/// One end of the connection between the window and the music player process. Refuses processes of other users, and
/// closes the connection after an invalid message.
///
/// The player process goes on when Tavu is updated, and its messages may then differ from those of the new window. So
/// each version of the messages has an address of its own, and all versions understand one message: the order to end.
class AudioLink : public QObject {
    Q_OBJECT
public:
    static constexpr int Version = 3;

    /// The socket of this user and data folder: an instance with another data folder gets a player of its own.
    static QString Address(int version = Version);
    /// The player process that holds this lock is the one that plays, whatever its version.
    static QString LockFile() { return Address(0) + ".lock"; }
    /// Orders player processes of other versions to end. Returns when they have saved their position, or do not answer.
    static Async::Task<> EndOtherVersionsAsync(std::stop_token token);

    /// Takes ownership of `socket`, which is connected.
    explicit AudioLink(QLocalSocket* socket);

    bool IsOpen() const { return socket_.state() == QLocalSocket::ConnectedState; }
    void Close() { socket_.abort(); }

    /// `id` is the number of a request, which its answer repeats; 0 for a message without an answer.
    void Send(const AudioRequest::Any& request, qint64 id = 0);
    void Send(const AudioNews::Any& news, qint64 id = 0);
    /// Orders the player process to end, and so to forget its playlist.
    void SendEnd();

signals:
    void requested(const Tavu::AudioRequest::Any& request, qint64 id);
    void newsReceived(const Tavu::AudioNews::Any& news, qint64 id);
    void endRequested();
    void closed();

private:
    enum class Kind : quint8 { Request, News };

    bool IsOfThisUser() const;
    /// Sends as much as the socket accepts at once, and returns how many bytes are settled. `QLocalSocket` would fail
    /// when the other side has just closed the connection, and lose the last messages from there.
    qsizetype WriteNow(const QByteArray& frame);
    void Write(const QByteArray& frame);
    template <class Messages>
    void Write(Kind kind, const Messages& message, qint64 id);
    void Read();
    /// False when the frame is not a valid message.
    bool TakeFrame(const QByteArray& frame);

    QLocalSocket& socket_;
};

}  // namespace Tavu
