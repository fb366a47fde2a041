#pragma once

#include <Async/Clock.h>
#include <Net/Http/NetworkReply.h>

#include <QNetworkAccessManager>
#include <QPointer>

/// Answers the requests of this thread with a function instead of sockets, each after a delay on the clock of the test.
/// So a test can try out thousands of times a second what happens while an answer is on its way. Construct it before
/// the first request.
///
///     FakeInternet internet(*clock, [](const QNetworkRequest& request, const QByteArray& body) {
///         return FakeInternet::Answer{.body = "<MediaContainer/>", .late = 20ms};
///     });
class FakeInternet {
public:
    struct Answer {
        int status = 200;
        QByteArray body = {};
        std::chrono::milliseconds late{};
    };
    using Handler = std::function<Answer(const QNetworkRequest& request, const QByteArray& body)>;

    FakeInternet(Async::Clock& clock, Handler handler) {
        TavuNet::newAccessManager = [&clock, handler = std::move(handler)] { return new Manager(clock, handler); };
    }

private:
    class Reply : public QNetworkReply {
    public:
        Reply(const QNetworkRequest& request, QNetworkAccessManager::Operation operation) {
            setRequest(request);
            setUrl(request.url());
            setOperation(operation);
            open(ReadOnly | Unbuffered);
        }
        void Arrive(const Answer& answer) {
            // Who could connect without a request would go on with a socket of his own, to the real internet.
            if (url().scheme() == "preconnect-http") setError(ConnectionRefusedError, "Connection refused");
            body_ = answer.body;
            setAttribute(QNetworkRequest::HttpStatusCodeAttribute, answer.status);
            setRawHeader("Content-Type", "text/xml");
            setFinished(true);
            emit metaDataChanged();
            emit readyRead();
            emit finished();
        }

        void abort() override {}
        qint64 bytesAvailable() const override { return body_.size(); }

    protected:
        qint64 readData(char* data, qint64 limit) override {
            const auto size = std::min<qsizetype>(limit, body_.size());
            std::copy_n(body_.begin(), size, data);
            body_.remove(0, size);
            return size;
        }

    private:
        QByteArray body_;
    };

    class Manager : public QNetworkAccessManager {
    public:
        Manager(Async::Clock& clock, Handler handler) : clock_(clock), handler_(std::move(handler)) {}

    protected:
        QNetworkReply* createRequest(Operation operation, const QNetworkRequest& request, QIODevice* body) override {
            const Answer answer = handler_(request, body ? body->readAll() : QByteArray());
            auto* reply = new Reply(request, operation);
            reply->setParent(this);  // like those of Qt
            static_cast<void>(ArriveAsync(reply, answer, clock_.DelayAsync(answer.late, {})));
            return reply;
        }

    private:
        static Async::Task<> ArriveAsync(QPointer<Reply> reply, Answer answer, Async::Task<> delay) {
            co_await delay.Ended();
            if (reply) reply->Arrive(answer);
        }

        Async::Clock& clock_;
        const Handler handler_;
    };
};
