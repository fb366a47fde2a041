#include "Portal.h"

#include <Async/Scope.h>
#include <Async/Together.h>

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QProcess>
#include <QStandardPaths>
#include <QUuid>

namespace Platform {

namespace {

/// Receives the answer to a question to the portal.
class PortalRequest : public QObject {
    Q_OBJECT

public:
    /// To be made before the question is sent, since the answer may arrive at once.
    PortalRequest(const QDBusConnection& bus, const QString& token) : bus_(bus) {
        const QString sender = bus.baseService().mid(1).replace('.', '_');
        const QString path = QStringLiteral("%1/request/%2/%3").arg(PortalPath, sender, token);
        bus_.connect({}, path, "org.freedesktop.portal.Request", "Response", this, SLOT(OnResponse(uint)));
    }

    std::optional<uint> Response() const { return response_; }

signals:
    void answered();

private:
    Q_SLOT void OnResponse(uint response) {
        response_ = response;
        emit answered();
    }

    QDBusConnection bus_;
    std::optional<uint> response_;
};

}  // namespace

Async::Task<bool> AskPortalAsync(PortalQuestion question, std::stop_token token) {
    const auto connect = [] { return QDBusConnection::sessionBus(); };  // waits for the bus
    const QDBusConnection bus = co_await Async::RunInBackground(connect);
    if (!bus.isConnected()) co_return false;  // no call would ever end
    const QString name = "tavu" + QUuid::createUuid().toString(QUuid::Id128);
    PortalRequest request(bus, name);
    QDBusMessage message = QDBusMessage::createMethodCall(
        PortalService, PortalPath, "org.freedesktop.portal." + question.interface, question.method);
    question.options["handle_token"] = name;
    message.setArguments(QVariantList{QString()} + question.arguments + QVariantList{question.options});
    QDBusPendingCallWatcher call(bus.asyncCall(message, 25000));
    co_await Async::Emitted(&call, &QDBusPendingCallWatcher::finished, token);
    if (call.isError()) co_return false;
    if (!request.Response()) co_await Async::Emitted(&request, &PortalRequest::answered, token);
    constexpr uint other = 2;  // 0 is success, 1 means that the user canceled
    co_return request.Response() != other;
}

Async::Task<bool> RunDesktopCommandAsync(QString name, QStringList arguments, std::stop_token token) {
    const QString program = QStandardPaths::findExecutable(name);
    if (program.isEmpty()) co_return false;
    auto* process = new QProcess(qApp);  // it may outlive this coroutine
    QObject::connect(process, &QProcess::finished, process, &QObject::deleteLater);
    Async::Scope wait(token);
    int status = 0;
    QObject::connect(process, &QProcess::finished, wait.Context(), [&](int exitCode) { status = exitCode; });
    const auto end = Async::Emitted(process, &QProcess::finished, wait.Token());
    process->start(program, arguments);
    constexpr std::chrono::minutes timeToFail{1};  // the command tries one program after the other
    co_await Async::First(end, Async::Clock::Current().DelayAsync(timeToFail, wait.Token()));
    co_return status == 0;
}

}  // namespace Platform

#include "Portal.moc"
