#include "LargeUpload.h"

#include <Net/Devices/Addresses.h>

#include <QNetworkAccessManager>

namespace TavuNet {

namespace {

constexpr qint64 bufferedSize = 256 << 10;
constexpr qsizetype longestAnswer = 1 << 20;

/// Decodes a body in chunked transfer encoding.
QByteArray DecodeChunks(const QByteArray& pieces) {
    QByteArray whole;
    for (qsizetype begin = 0;;) {
        const qsizetype end = pieces.indexOf("\r\n", begin);
        bool isNumber = false;
        const qsizetype size = pieces.mid(begin, end - begin).split(';').first().trimmed().toUInt(&isNumber, 16);
        if (end == -1 || !isNumber || size == 0) return whole;
        whole += pieces.mid(end + 2, size);
        begin = end + 2 + size + 2;
    }
}

}  // namespace

LargeUpload::LargeUpload(QNetworkAccessManager& manager, const QNetworkRequest& request,
                         std::shared_ptr<QIODevice> body)
    : QNetworkReply(&manager), body_(std::move(body)), size_(body_->size() - body_->pos()), unread_(size_) {
    setRequest(request);
    setUrl(request.url());
    setOperation(QNetworkAccessManager::PostOperation);
    open(ReadOnly | Unbuffered);
    Connect();
}

void LargeUpload::Connect() {
    connect(&socket_, &QSslSocket::readyRead, this, &LargeUpload::Receive);
    connect(&socket_, &QSslSocket::errorOccurred, this, &LargeUpload::HandleSocketError);
    socket_.setProxy(QNetworkProxy::NoProxy);
    if (IsHttpsScheme(url())) {
        connect(&socket_, &QSslSocket::encrypted, this, &LargeUpload::SendHead);
        socket_.connectToHostEncrypted(url().host(), quint16(url().port(443)), request().peerVerifyName());
    } else {
        connect(&socket_, &QSslSocket::connected, this, &LargeUpload::SendHead);
        socket_.connectToHost(url().host(), quint16(url().port(80)));
    }
}

void LargeUpload::SendHead() {
    const QUrl::FormattingOptions place = QUrl::RemoveScheme | QUrl::RemoveAuthority | QUrl::RemoveFragment;
    const QUrl::FormattingOptions host =
        QUrl::RemoveScheme | QUrl::RemoveUserInfo | QUrl::RemovePath | QUrl::RemoveQuery | QUrl::RemoveFragment;
    QByteArray head = "POST " + url().toEncoded(place) + " HTTP/1.1\r\n";
    if (!request().hasRawHeader("Host")) head += "Host: " + url().toEncoded(host).mid(2) + "\r\n";
    head += "Content-Length: " + QByteArray::number(size_) + "\r\nConnection: close\r\n";
    if (!request().hasRawHeader("User-Agent")) head += "User-Agent: Mozilla/5.0\r\n";  // Qt's own default
    for (const QByteArray& name : request().rawHeaderList()) head += name + ": " + request().rawHeader(name) + "\r\n";
    socket_.write(head + "\r\n");
    connect(&socket_, &QSslSocket::bytesWritten, this, &LargeUpload::ReportProgress);
    connect(&socket_, &QSslSocket::encryptedBytesWritten, this, &LargeUpload::ReportProgress);
    SendMore();
}

void LargeUpload::SendMore() {
    while (unread_ > 0 && socket_.bytesToWrite() + socket_.encryptedBytesToWrite() < bufferedSize) {
        const QByteArray piece = body_->read(std::min(unread_, bufferedSize));
        if (piece.isEmpty()) return Fail(UnknownContentError, "Reading what is to be sent failed");
        unread_ -= piece.size();
        socket_.write(piece);
    }
}

void LargeUpload::ReportProgress() {
    SendMore();
    const qint64 unsent = Unsent();
    emit uploadProgress(std::max<qint64>(size_ - unsent, 0), size_);
    if (unsent == 0) Receive();  // the answer may be there already
}

qint64 LargeUpload::Unsent() const { return unread_ + socket_.bytesToWrite() + socket_.encryptedBytesToWrite(); }

// Some servers answer before they have received the whole body. After an error status we stop sending; after a success
// the rest of the body must still arrive, so the answer has to wait.

void LargeUpload::Receive() {
    if (isFinished()) return;
    content_ += socket_.readAll();
    if (content_.size() > longestAnswer) return Fail(ProtocolFailure, "The answer is too long");
    while (!attribute(QNetworkRequest::HttpStatusCodeAttribute).isValid()) {
        const qsizetype end = content_.indexOf("\r\n\r\n");
        if (end == -1) return;
        const QByteArray head = content_.left(end), status = head.mid(8).trimmed();
        if (!head.startsWith("HTTP/1.")) return Fail(ProtocolFailure, "This is no answer of a web server");
        if (status.startsWith('2') && Unsent() > 0) return;
        content_.remove(0, end + 4);
        if (!status.startsWith('1')) ParseHead(head);  // "100 Continue" is not yet the answer
    }
    if (HasWholeAnswer()) Finish();
}

void LargeUpload::ParseHead(const QByteArray& head) {
    unread_ = 0;
    const auto lines = head.split('\n');
    const QByteArray status = lines.first().mid(8).trimmed();
    setAttribute(QNetworkRequest::HttpStatusCodeAttribute, status.left(3).toInt());
    setAttribute(QNetworkRequest::HttpReasonPhraseAttribute, QString::fromLatin1(status.mid(4)));
    for (const QByteArray& line : lines.mid(1)) {
        const qsizetype colon = line.indexOf(':');
        const QByteArray name = line.left(colon).trimmed(), before = rawHeader(name);
        if (colon > 0) setRawHeader(name, (before.isEmpty() ? before : before + '\n') + line.mid(colon + 1).trimmed());
    }
    emit metaDataChanged();
}

bool LargeUpload::HasWholeAnswer() const {
    if (rawHeader("Transfer-Encoding") == "chunked")
        return content_ == "0\r\n\r\n" || content_.endsWith("\r\n0\r\n\r\n");
    return hasRawHeader("Content-Length") && content_.size() >= rawHeader("Content-Length").toLongLong();
}

void LargeUpload::HandleSocketError() {
    Receive();
    if (isFinished()) return;
    if (attribute(QNetworkRequest::HttpStatusCodeAttribute).isValid()) return Finish();
    switch (socket_.error()) {
        case QAbstractSocket::RemoteHostClosedError: return Fail(RemoteHostClosedError, "Connection closed");
        case QAbstractSocket::ConnectionRefusedError: return Fail(ConnectionRefusedError, socket_.errorString());
        case QAbstractSocket::HostNotFoundError: return Fail(HostNotFoundError, socket_.errorString());
        case QAbstractSocket::SslHandshakeFailedError:
            return Fail(SslHandshakeFailedError, "SSL handshake failed: " + socket_.errorString());
        default: return Fail(UnknownNetworkError, socket_.errorString());
    }
}

void LargeUpload::Fail(NetworkError code, const QString& why) {
    setError(code, why);
    setAttribute(QNetworkRequest::HttpStatusCodeAttribute, {});
    content_.clear();
    Finish();
}

void LargeUpload::Finish() {
    if (rawHeader("Transfer-Encoding") == "chunked") content_ = DecodeChunks(content_);
    unread_ = 0;
    setFinished(true);
    disconnect(&socket_, nullptr, this, nullptr);
    QMetaObject::invokeMethod(&socket_, [this] { socket_.abort(); }, Qt::QueuedConnection);
    emit finished();
}

void LargeUpload::abort() {
    if (!isFinished()) Fail(OperationCanceledError, "Operation canceled");
}

qint64 LargeUpload::readData(char* data, qint64 limit) {
    const qint64 size = std::min<qint64>(limit, content_.size());
    std::copy_n(content_.cbegin(), size, data);
    content_.remove(0, size);
    return size;
}

}  // namespace TavuNet
