#pragma once

#include "HeaderTable.h"
#include "HttpVerb.h"
#include "QueryString.h"
#include "RequestRules.h"

#include <QHostAddress>
#include <QIODevice>
#include <QNetworkCookie>
#include <QNetworkRequest>
#include <QUrl>
#include <QVersionNumber>

#include <memory>
#include <optional>

namespace TavuNet {

/// The two ends of the connection that a request came on.
struct SocketInfo {
    QHostAddress remoteAddress;
    quint16 remotePort = 0;
    QHostAddress localAddress;
};

/// A request, sent by us or received by our own listener.
struct TavuHttpRequest {
    HttpVerb method = HttpVerb::Get;
    QUrl url;  ///< from `ParseAddress` when it is to reach the wire as it was written
    HeaderTable headers = {};

    // The bytes asked for, both inclusive: 500 and none is "from 500 on", none and 500 "the last 500".
    std::optional<qint64> rangeBegin = {};
    std::optional<qint64> rangeEnd = {};

    /// The body of a POST, from its present position. It needs a known size; no other method sends one.
    std::shared_ptr<QIODevice> postData = {};
    QList<QNetworkCookie> cookies = {};

    /// A page that somebody waits for goes before the pictures of the last one.
    QNetworkRequest::Priority priority = QNetworkRequest::NormalPriority;

    /// The user or his account knows the host. Any other name leads no nearer than whoever named it is: `sender`, or
    /// the host itself.
    bool isHostKnown = false;
    std::optional<Sender> sender = {};

    // What came to our listener also tells where from. Its `url` is a path with a query.
    SocketInfo info = {};
    QVersionNumber version = {};

    QueryStringBuilder Query() const;
    /// Of the body; none when the request does not say it, or no number.
    std::optional<qint64> ContentLength() const;
};

/// `data` as the body of a request or an answer.
std::shared_ptr<QIODevice> ToDevice(const QByteArray& data);

}  // namespace TavuNet
