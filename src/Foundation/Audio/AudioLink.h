#pragma once

#include "AudioMessages.h"

#include <Async/Task.h>

#include <QLocalSocket>

namespace Tavu {

/// One end of the connection between the window and the process that plays music. Only processes of the same user are
/// heard, and who sends what makes no sense is cut off.
///
/// That process goes on when Tavu is updated, and then has other messages than the next window. So each version has an
/// address of its own, and all of them understand one message: the order to end.
class AudioLink : public QObject {
    Q_OBJECT
public:
    static constexpr int Version = 1;

    /// Of this user and for these files, so that one who tries another library has a player of his own.
    static QString Address(int version = Version);
    /// Whoever has it locked is the one that plays, of whichever version.
    static QString LockFile() { return Address(0) + ".lock"; }
    /// Returns when they have stored where they were, or do not answer.
    static Async::Task<> EndOtherVersionsAsync(std::stop_token token);

    /// Owns `socket`, which is connected.
    explicit AudioLink(QLocalSocket* socket);

    bool IsOpen() const { return socket_.state() == QLocalSocket::ConnectedState; }
    void Close() { socket_.abort(); }

    /// `id` is the number of a question, also in its answer; 0 for what needs none.
    void Send(const AudioRequest::Any& request, qint64 id = 0);
    void Send(const AudioNews::Any& news, qint64 id = 0);
    /// The process is to end, with all that it knows.
    void SendEnd();

signals:
    void requested(const Tavu::AudioRequest::Any& request, qint64 id);
    void told(const Tavu::AudioNews::Any& news, qint64 id);
    void endRequested();
    void closed();

private:
    enum class Kind : quint8 { Request, News };

    bool IsOfThisUser() const;
    /// Returns how much of it is settled. When the other side has just gone, `QLocalSocket` would fail, and throw away
    /// what it said last.
    qsizetype WriteNow(const QByteArray& frame);
    void Write(const QByteArray& frame);
    template <class Messages>
    void Write(Kind kind, const Messages& message, qint64 id);
    void Read();
    /// False for what is none of these.
    bool TakeFrame(const QByteArray& frame);

    QLocalSocket& socket_;
};

}  // namespace Tavu
