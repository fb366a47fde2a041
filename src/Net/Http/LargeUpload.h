#pragma once

#include <QNetworkReply>
#include <QSslSocket>

class QNetworkAccessManager;

namespace TavuNet {

/// Sends a large body on a connection of its own, from the thread that made it. The access manager hands a body from
/// thread to thread in pieces of 16 KB, which takes six times the CPU for a video.
class LargeUpload : public QNetworkReply {
public:
    static constexpr qint64 SmallestBody = 1 << 20;

    /// POST, without a proxy. The manager's cookies go with it, and it ends with the manager.
    LargeUpload(QNetworkAccessManager& manager, const QNetworkRequest& request, std::shared_ptr<QIODevice> body);

    void abort() override;
    qint64 bytesAvailable() const override { return isFinished() ? content_.size() : 0; }

protected:
    qint64 readData(char* data, qint64 limit) override;

private:
    void Connect();
    void SendHead();
    void SendMore();
    void TellProgress();
    qint64 Unsent() const;
    void Receive();
    /// Whether the last byte of the answer is there. Only the end of the connection tells it of some.
    bool HasWholeAnswer() const;
    void TakeHead(const QByteArray& head);
    void TakeEnd();
    void Fail(NetworkError code, const QString& why);
    void Finish();

    std::shared_ptr<QIODevice> body_;
    qint64 size_;
    qint64 unread_;  // of the body
    QSslSocket socket_;
    QByteArray content_;  // of the answer
};

}  // namespace TavuNet
