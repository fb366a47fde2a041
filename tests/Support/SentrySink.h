#pragma once

#include <QTcpServer>

#include <vector>

/// A crash-report service on loopback: as much of the Sentry store protocol as a client needs, and the moods of one.
class SentrySink {
public:
    enum class Mood { Accepts, Refuses, SaysNothing, TalksNonsense, SendsElsewhere };

    struct Report {
        QByteArray head;  ///< request line and headers
        QByteArray body;
    };

    SentrySink();

    QString Dsn() const;

    Mood mood = Mood::Accepts;
    std::vector<Report> received;

private:
    void Read(QTcpSocket* socket);
    QByteArray Answer(const Report& report) const;

    QTcpServer server_;
};
