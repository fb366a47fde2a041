#pragma once

#include <QLocalSocket>

#include <chrono>
#include <optional>
#include <vector>

namespace Tavu {

/// What the window and the process that plays music tell each other: keys with texts, in their order. One of them is
/// the message; "MessageId" beside it asks for an answer, or is one.
using ValueSet = std::vector<std::pair<QString, std::optional<QString>>>;

/// "(PlaylistPlay = <…>, MessageId = 1A)"
QString ToTraceString(const ValueSet& values);

/// What that process does just now.
struct AudioPlayerStatus {
    enum class State { Closed, Opening, Buffering, Playing, Paused, Stopped };

    State state = State::Closed;
    std::chrono::milliseconds position{};  ///< when this was sent
    std::chrono::milliseconds duration{};  ///< zero as long as nobody knows
    bool isMuted = false;

    /// On its way to the next sound, or there.
    bool IsPlaying() const { return state == State::Opening || state == State::Buffering || state == State::Playing; }
    bool IsOpen() const { return IsPlaying() || state == State::Paused; }
    bool operator==(const AudioPlayerStatus&) const = default;
};

/// What the window wants of it at once.
struct AudioPlayerCommand {
    enum class Kind { Play, Pause, SetPosition, SetVolume, SetMuted, Shutdown };

    Kind kind;
    double value = 0;  ///< milliseconds; from 0 to 1; 1 for muted
};

/// One end of the connection between the two. Only processes of the same user are heard, and who sends what makes no
/// sense is cut off.
class AudioLink : public QObject {
    Q_OBJECT
public:
    /// Of this user and for these files, so that one who tries another library has a player of his own.
    static QString Address();

    /// Owns `socket`, which is connected.
    explicit AudioLink(QLocalSocket* socket);

    bool IsOpen() const { return socket_.state() == QLocalSocket::ConnectedState; }
    void Close() { socket_.abort(); }

    void Send(const ValueSet& message);
    void Send(const AudioPlayerStatus& status);
    void Send(const AudioPlayerCommand& command);

signals:
    void received(const Tavu::ValueSet& message);
    void statusChanged(const Tavu::AudioPlayerStatus& status);
    void commanded(const Tavu::AudioPlayerCommand& command);
    void closed();

private:
    enum class Kind : quint8 { Message, Status, Command };

    bool IsOfThisUser() const;
    /// Returns how much of it is settled. When the other side has just gone, `QLocalSocket` would fail, and throw away
    /// what it said last.
    qsizetype WriteNow(const QByteArray& frame);
    template <class... Values>
    void Write(Kind kind, const Values&... values);
    void Read();
    /// False for what is none of these.
    bool TakeFrame(const QByteArray& frame);

    QLocalSocket& socket_;
};

}  // namespace Tavu
