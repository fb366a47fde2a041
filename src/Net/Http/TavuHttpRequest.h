#pragma once

#include "HeaderTable.h"
#include "HttpVerb.h"

#include <QIODevice>
#include <QNetworkCookie>
#include <QNetworkRequest>
#include <QUrl>

#include <memory>

namespace TavuNet {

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
};

/// `data` as the body of a request or an answer.
std::shared_ptr<QIODevice> ToDevice(const QByteArray& data);

}  // namespace TavuNet
