#pragma once

#include <Support/HttpServer.h>

/// A crash-report service on loopback.
class SentrySink : public HttpServer {
public:
    SentrySink() { AnswerReports({.body = R"({"id": "fe0c"})"}); }

    void AnswerReports(HttpAnswer answer) { On("POST /sentry/api/42/store/", std::move(answer)); }
    QString Dsn() const { return QStringLiteral("http://public:secret@%1/sentry/42").arg(Url().authority()); }
};
