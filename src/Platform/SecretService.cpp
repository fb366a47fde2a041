#include "SecretService.h"

#include <Async/Scope.h>

#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QDBusReply>
#include <QDBusVariant>

#include <qt6keychain/keychain.h>

namespace Platform {

namespace {

/// Whoever asks a locked service for a secret makes it ask the user for his password.
Async::Task<bool> IsSecretServiceUnlockedAsync(std::stop_token token) {
    // There QtKeychain opens KWallet instead, locked or not.
    if (qEnvironmentVariableIsSet("KDE_SESSION_VERSION")) co_return false;
    const auto bus =
        co_await Async::RunInBackground([] { return QDBusConnection::sessionBus(); });  // waits for the bus
    if (!bus.isConnected()) co_return false;
    QDBusMessage question =
        QDBusMessage::createMethodCall("org.freedesktop.secrets", "/org/freedesktop/secrets/aliases/default",
                                       "org.freedesktop.DBus.Properties", "Get");
    question.setAutoStartService(false);  // that would be a locked one
    question << "org.freedesktop.Secret.Collection" << "Locked";
    QDBusPendingCallWatcher answer(bus.asyncCall(question, 3000));
    co_await Async::Emitted(&answer, &QDBusPendingCallWatcher::finished, token);
    const QDBusReply<QDBusVariant> isLocked = answer.reply();
    co_return isLocked.isValid() && !isLocked.value().variant().toBool();
}

template <class Job>
Async::Task<std::shared_ptr<Job>> FinishAsync(QString name, QByteArray secret, std::stop_token token) {
    if (!co_await IsSecretServiceUnlockedAsync(token)) throw std::runtime_error("No unlocked Secret Service");
    auto* job = new Job(QStringLiteral("tavu"));
    job->setKey(name);
    job->setAutoDelete(false);  // it would go before we are back
    if constexpr (std::is_same_v<Job, QKeychain::WritePasswordJob>) job->setBinaryData(secret);
    Async::Scope patience(token);
    patience.EndAfter(std::chrono::seconds(5));
    job->start();
    try {
        co_await Async::Emitted(job, &QKeychain::Job::finished, patience.Token());
    } catch (const Async::OperationCanceled&) {
        job->setAutoDelete(true);  // its answer may still come
        Async::ThrowIfCanceled(token);
        throw std::runtime_error("The Secret Service takes too long");
    }
    co_return std::shared_ptr<Job>(job, [](Job* finished) { finished->deleteLater(); });
}

void ThrowIfFailed(const QKeychain::Job& job) {
    if (job.error() != QKeychain::NoError) throw std::runtime_error(job.errorString().toStdString());
}

}  // namespace

Async::Task<QByteArray> SecretService::ReadAsync(QString name, std::stop_token token) {
    const auto job = co_await FinishAsync<QKeychain::ReadPasswordJob>(name, {}, token);
    if (job->error() == QKeychain::EntryNotFound) co_return QByteArray();
    ThrowIfFailed(*job);
    co_return job->binaryData();
}

Async::Task<> SecretService::WriteAsync(QString name, QByteArray secret, std::stop_token token) {
    ThrowIfFailed(*co_await FinishAsync<QKeychain::WritePasswordJob>(name, secret, token));
}

Async::Task<> SecretService::RemoveAsync(QString name, std::stop_token token) {
    ThrowIfFailed(*co_await FinishAsync<QKeychain::DeletePasswordJob>(name, {}, token));
}

}  // namespace Platform
