#pragma once

#include <QNetworkReply>
#include <QSslSocket>

class QNetworkAccessManager;

namespace TavuNet {

/// Uploads a large body over its own socket, on the thread that created it. The access manager hands a body from thread
/// to thread in pieces of 16 KB, which takes six times the CPU for a video.
class LargeUpload : public QNetworkReply {
public:
    static constexpr qint64 SmallestBody = 1 << 20;

    /// Sends a POST request without a proxy. Cookies have to be among the headers of `request`; `manager` becomes the
    /// parent.
    LargeUpload(QNetworkAccessManager& manager, const QNetworkRequest& request, std::shared_ptr<QIODevice> body);

    void abort() override;
    qint64 bytesAvailable() const override { return isFinished() ? content_.size() : 0; }

protected:
    qint64 readData(char* data, qint64 limit) override;

private:
    void Connect();
    void SendHead();
    void SendMore();
    void ReportProgress();
    qint64 Unsent() const;
    void Receive();
    /// Whether the answer is complete. False for an answer without a length, which ends with the connection.
    bool HasWholeAnswer() const;
    void ParseHead(const QByteArray& head);
    void HandleSocketError();
    void Fail(NetworkError code, const QString& why);
    void Finish();

    std::shared_ptr<QIODevice> body_;
    qint64 size_;
    qint64 unread_;  // bytes of the request's body
    QSslSocket socket_;
    QByteArray content_;  // what was received of the answer
};

}  // namespace TavuNet
