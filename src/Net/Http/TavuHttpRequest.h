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
    QUrl url;  ///< from `ParseAddress`, so that it is sent exactly as it was written
    HeaderTable headers = {};

    // The bytes asked for, both inclusive: 500 and none is "from 500 on", none and 500 "the last 500".
    std::optional<qint64> rangeBegin = {};
    std::optional<qint64> rangeEnd = {};

    /// The body of a POST, from its present position. It needs a known size; no other method sends one.
    std::shared_ptr<QIODevice> postData = {};
    QList<QNetworkCookie> cookies = {};

    /// The document of a page that the user is waiting for goes before the pictures of the previous page.
    QNetworkRequest::Priority priority = QNetworkRequest::NormalPriority;

    /// Whether the user or the account service has chosen the host. Any other host name must not resolve to an address
    /// nearer than `referrer`, or, without a referrer, nearer than the host is known to be.
    bool isHostKnown = false;
    std::optional<Referrer> referrer = {};

    // Only set in requests that our listener received. Their `url` is a path with a query.
    SocketInfo info = {};
    QVersionNumber version = {};

    QueryStringBuilder Query() const;
    /// The "Content-Length" header; none when it is missing or no number.
    std::optional<qint64> ContentLength() const;
};

/// `data` as the body of a request or an answer.
std::shared_ptr<QIODevice> ToDevice(const QByteArray& data);

}  // namespace TavuNet
